/*
 * Turns a row of the design table into a post and picks the icon that goes with the platform.
 * Share() selects the moment, fills its texts from the extras and a second table row, and then
 * either calls the portal's page or builds a story address for the social network. For another
 * player it posts only after a friendship check has come back.
 */
#include "social/network/ShareableMoments.h"

#include "core/helpers/JsonHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeRow.h"
#include "data/tables/TypeSelect.h"
#include "data/tables/TypeTable.h"
#include "engine/names/Class.h"
#include "engine/net/Web.h"
#include "engine/ui/Image.h"
#include "server/sign_in/PublishingEngine.h"
#include "server/start/Config.h"
#include "server/transport/ServerTime.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"
#include "services/WebPage.h"
#include "social/network/FacebookFriendsList.h"
#include "social/people/Placeholders.h"

using Distribution = PublishingEngine::DistributionPlatform;

void ShareableMoments::describe(Class<ShareableMoments>& c) {
  using T = ShareableMoments;
  c.field("_socialNetworkIcon", &T::_socialNetworkIcon)
      .field("_facebookSprite", &T::_facebookSprite);
  c.field("_kongregateSprite", &T::_kongregateSprite);
}

void ShareableMoments::create() {
  const bool portal = Config::DistributionPlatform() == Distribution::Kongregate;
  _socialNetworkIcon->setSprite(portal ? _kongregateSprite : _facebookSprite);
}

std::string ShareableMoments::VarSwap(const Map& values, const std::string& text) {
  return withValues(text, values);
}

// Filled with the values, and with the columns of the row that the moment is about.
static Map textsOfMoment(const TypeRow& moment, int typeId, Map values) {
  // The columns are set after the extras, so the row wins where both have the same name. Without a
  // table, or without a matching row, the extras alone fill the texts.
  const std::string table = moment.getString("type_table");
  if (auto row = table.empty() ? nullptr : TypeSelect::Select(table, typeId))
    for (auto column : row->columns()) values.set(column.key, row->getString(column.key));
  Map texts;
  for (const char* name : {"link", "title", "caption", "body", "attachment_url"})
    texts.set(name, ShareableMoments::VarSwap(values, moment.getString(name)));
  // For moment 12 the word "default" becomes the game's own address with
  // launcher.php?shareable=12.
  if (texts["link"].text() == "default")
    texts.set("link", Config::Address("launcher.php?shareable=" + std::to_string(moment.id())));
  return texts;
}

// The network reads title, description and picture of a post from the page behind its link: a page
// of the game server, which gets them in its query.
static std::string storyAddress(const Map& texts, bool withImage) {
  auto text = [&](const char* name) { return std::string(texts[name].text()); };
  Web::Fields fields{
      {"url", text("link")}, {"title", text("title")}, {"description", text("caption")}};
  if (withImage) fields.emplace_back("image", text("attachment_url"));
  const std::string page = "shareableMoments.php?time=" + std::to_string(ServerTime::Now());
  // The page already has its query begun with "?time=", so the encoded fields follow after "&".
  return Config::Address(page) + "&" + Web::Encoded(fields);
}

void ShareableMoments::Share(int momentTypeId, int typeTableTypeId, Map dictionaryExtras,
                             Held<User> to) {
  auto moment = TypeSelect::Select("shareable_moments", momentTypeId);
  if (!moment) return;
  const Map texts = textsOfMoment(*moment, typeTableTypeId, std::move(dictionaryExtras));
  JsonHelpers::Dump(texts);
  if (moment->getString("method") != "FacebookStory") return;
  // On this platform only the body is used, and the recipient plays no part.
  if (Config::DistributionPlatform() == Distribution::Kongregate)
    return Services::Get<WebPage>().call("k.services.showShoutBox", {texts["body"]});

  // Holds finished strings by value, because the friendship answer may come after Share() has
  // returned.
  auto post = [story = storyAddress(texts, moment->getString("attachment_type") == "Image"),
               title = textForm(texts["title"])](const std::string& target) {
    Services::Get<SocialNetwork>().share(target, story, title);
  };
  // An empty target stands for the player's own feed, also when the recipient is the player.
  if (!to || to->id() == Game::Me->id()) return post("");
  FacebookHelpers::IsFriendsWithMe(*to, [post, to](bool friends) {
    // Nothing is posted if the two aren't friends on the network.
    if (friends) post(textForm(to->val("fb_id")));
  });
}
