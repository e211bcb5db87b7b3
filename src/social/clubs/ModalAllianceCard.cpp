/*
 * Shows the public card of one club and the message behind its badges. Make() opens the dialog,
 * and make() takes the club object and asks the server for its standing. The reply goes to show(),
 * which fills in texts, members, trophies and avatar and then calls showStats(). Rank and score
 * come from the reply, the rest from _club, so _club has to be set before the request. The
 * chicklet for a member turns his user id into an avatar and opens his player card.
 */
#include "social/clubs/ModalAllianceCard.h"

#include "base/Numbers.h"
#include "base/Utf8.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SettingHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/SharedItemSwapper.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "social/card/ModalPlayerCard.h"

void ModalAllianceCard::describe(Class<ModalAllianceCard>& c) {
  using T = ModalAllianceCard;
  // The names are plain strings: renaming a member here does not rename its string, so both need a
  // look.
  c.field("_statsTray", &T::_statsTray)
      .field("_membersTray", &T::_membersTray)
      .field("_trophyGrid", &T::_trophyGrid);
  c.field("_them", &T::_them).field("_avatarAlliance", &T::_avatarAlliance);
  c.operation("tapBadge", &T::tapBadge).states<StateLoading, StateLoaded>();
}

Ref<ModalAllianceCard> ModalAllianceCard::Make(const std::string& clubId) {
  auto dialog = openDialog<ModalAllianceCard>("modal/modalAllianceCard");
  dialog->make(clubId);
  return dialog;
}

void ModalAllianceCard::make(const std::string& clubId) {
  _club = OstrandAuthorityServer::Singleton().get<Alliance>(clubId);
  // Loading is entered before the request goes out, so that the StateLoaded of show() comes after
  // it and stays.
  toState<StateLoading>();
  ServerBase::AllianceQuickView(
      clubId, later(this, [this](const auto& reply) { show(reply->parsed()["rank"]); }));
}

// Takes the "rank" entry of the reply, which holds both a rank and a score. A number that is
// missing or no integer is shown as 0.
void ModalAllianceCard::show(const Value& standing) {
  toState<StateLoaded>();
  const OstrandRowSet& members = _club->getRowSet("members");
  const bool described = Utf8::Length(_club->description()) >= 2;  // "0" is none
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(Map{
      {"title", _club->name()},
      {"description",
       described ? Alliance::InMyLanguage(_club->description()) : localized("No Club Description")},
      {"rank", Numbers::Grouped(standing["rank"].toLong().value_or(0))},
      {"score", Numbers::Grouped(standing["score"].toLong().value_or(0))},
      {"memberCount",
       std::to_string(members.count()) + "/" + SettingHelpers::settingString("alliance_size")}}));
  _membersTray->fillWith(members.toList());
  _trophyGrid->fillWith(_club->getRowSet("trophies").sort("sort_order"));
  _avatarAlliance->run({_club->id()});
  showStats();
}

// Reads one number of a club, and gives 0 where the club has no such row, so callers need no check
// of their own. The key is a stat's name in "stats" and an id in "club_rewards".
static int clubCount(const Alliance& club, std::string_view set, const Value& key,
                     std::string_view column) {
  auto row = club.getRowSet(set).get(key);
  return row ? row->getInt(column) : 0;
}

void ModalAllianceCard::showStats() {
  auto mine = Game::Me->alliance();
  // There is nothing to compare when the player has no club or looks at his own.
  const bool compares = mine && mine != _club;
  _them->show(compares);
  for (auto [name, stat] : {std::pair{Localization::TOTAL_EVENTS_SCORE, "event_score"},
                            {"Words Played", "words_played"}}) {
    const Value shown = clubCount(*_club, "stats", stat, "c");
    // In a comparison the card's club stands left and the player's right, say 1200 and 900.
    // Without one the left stays empty and the 1200 goes to the right.
    _statsTray->addDefaultChicklet(std::make_shared<TieInDataSource>(
        Map{{"name", localized(name)},
            {"leftValue", compares ? shown : ""},
            {"rightValue", compares ? clubCount(*mine, "stats", stat, "c") : shown}}));
  }
}

// Tells how often the club finished in a place: the place is the name in the type table, the count
// comes from the club's own row for that id.
void ModalAllianceCard::tapBadge(int id) {
  const std::string place = TypeSelect::Select("club_rewards", id)->getString("name");
  const std::string times = Numbers::Grouped(clubCount(*_club, "club_rewards", id, "count"));
  ModalMessage::Make(
      localized(Localization::ALLIANCE_FINISH_POSITION_COUNT, {_club->name(), place, times}));
}

void ChickletAllianceQuickView::describe(Class<ChickletAllianceQuickView>& c) {
  c.operation("tapMe", &ChickletAllianceQuickView::tapMe);
}

Held<TieInDataSource> ChickletAllianceQuickView::process(Held<TieInDataSource> source) {
  // Only the user id is needed for the picture, so it is copied under the key "avatar" in the same
  // source.
  source->set("avatar", source->getString("userid"));
  return source;
}

void ChickletAllianceQuickView::tapMe() {
  ModalPlayerCard::Make(lastDataSource()->getString("userid"), false);
}
