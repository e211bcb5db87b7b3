/*
 * Answers questions about a club from its own columns and its row sets. What only members may know
 * comes through ofMembers, which gives 0 when the "personal" row is missing. The powers of the
 * signed-in player are found in steps: his row in "members" gives a rank, the rank a row of
 * "alliance_ranks", and a column of that row must be 1.
 */
#include "social/clubs/Alliance.h"

#include <algorithm>

#include "core/assets/RemoteImageLoader.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/ui/Image.h"

// An "alliance" of 0 or less means no club, so callers must test the result for null.
Held<Alliance> User::alliance() const {
  int club = getInt("alliance");
  return club > 0 ? authority().get<Alliance>(club) : nullptr;
}

Value Alliance::ofMembers(std::string_view column) const {
  auto row = getRowSet("personal").get("");
  return row ? (*row)[column] : Value(0);
}

std::string Alliance::name() const { return textForm(val("name")); }
std::string Alliance::InMyLanguage(const std::string& written) {
  const std::string translated = LocalizationLoader::GetLocalized(written);
  return translated.empty() ? written : translated;
}
std::string Alliance::description() const { return textForm(val("description")); }
std::string Alliance::passcode() const { return textForm(ofMembers("passcode")); }
int Alliance::descriptionPrivateAuthor() const {
  return ofMembers("description_private_author").toInt().value_or(0);
}

// The 0 that ofMembers gives without a row arrives here as "0" and becomes "", so that
// hasUnseenNews does not take it for news.
std::string Alliance::descriptionPrivate() const {
  std::string news = textForm(ofMembers("description_private"));
  return news == "0" ? "" : news;
}

int64_t Alliance::descriptionPrivateTimestamp() const {
  return ofMembers("description_private_timestamp").toLong().value_or(0);
}

// The comparison is strict: news stamped 500 is seen once "alliance_news_seen" is 500, and unseen
// while that is 499. News without an author does not count.
bool Alliance::hasUnseenNews() const {
  return !descriptionPrivate().empty() && descriptionPrivateAuthor() &&
         Game::Me->personal()->getLong("alliance_news_seen") < descriptionPrivateTimestamp();
}

std::string Alliance::MembersText(const Value& count) {
  return localized(Localization::MEMBERS_COUNT,
                   {count, SettingHelpers::settingString("alliance_size")});
}

// The 0 for a stranger is what makes rankPermissions give null and allows give false.
int Alliance::rank() const {
  auto member = getRowSet("members").get(Game::Me->id());
  return member ? member->getInt("rank") : 0;
}

Held<TypeRow> Alliance::rankPermissions() const {
  return rank() ? TypeSelect::Select("alliance_ranks", rank()) : nullptr;
}

bool Alliance::allows(std::string_view column) const {
  auto permissions = rankPermissions();
  return permissions && permissions->getInt(column) == 1;
}

int Alliance::holdersOf(int rank) const {
  return int(getRowSet("members").where("rank", "=", rank)->count());
}

// "image" holds either a web address or the number of a preset. A number below 1 is raised to 1,
// so "0" shows preset 1; text that is no number leaves the image as it was.
void Alliance::loadAvatar(Image& image) const {
  const std::string source = textForm(val("image"));
  if (source.starts_with("http")) return RemoteImageLoader::LoadImage(&image, source);
  const auto id = Value(source).toInt();
  auto preset = id ? TypeSelect::Select("alliance_avatars", std::max(1, *id)) : nullptr;
  if (!preset) return;
  RemoteImageLoader::Forget(image);
  image.setSprite(preset->getSprite("sprite"));
}
