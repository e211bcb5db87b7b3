/*
 * Turns raw rows into what three kinds of list entries show, with grouped numbers and localized
 * texts. The club entry builds a new source and remembers its club, which its taps then use, so
 * they need a processed row first. The member entry adds its texts to the source it was given and
 * hands the same one back. The score entry passes on the score alone and sets up the picture
 * itself.
 */
#include "club_board/standings/ClubChicklets.h"

#include "base/Numbers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/SharedItemSwapper.h"
#include "data/binding/TieInDataSource.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "main_screen/avatars/SharedAvatar.h"
#include "social/clubs/Alliance.h"
#include "social/clubs/ChickletAllianceCardTrophy.h"
#include "social/clubs/ModalAllianceCard.h"

// --- Clubs ---

void ChickletClubLeaderboard::describe(Class<ChickletClubLeaderboard>& c) {
  c.field("_highlight", &ChickletClubLeaderboard::_highlight);
  c.operation("tapMe", &ChickletClubLeaderboard::tapMe)
      .operation("tapTrophy", &ChickletClubLeaderboard::tapTrophy);
}

Held<TieInDataSource> ChickletClubLeaderboard::process(Held<TieInDataSource> source) {
  // The club's id may stand in either of two columns; "userid" wins where a row has both.
  const std::string id = source->getString(source->hasColumn("userid") ? "userid" : "objectid");
  _club = Game::Me->authority().get<Alliance>(id);
  // This compares the objects and not their ids, so it relies on the authority handing out the
  // same object that the player's alliance() returns.
  _highlight->show(Game::Me->alliance() == _club);
  auto shown = std::make_shared<TieInDataSource>(
      Map{{"avatar", id},
          {"name", _club->name()},
          {"rank", "#" + Numbers::Grouped(source->getInt("rank"))}});
  // A row with a score ends here, so the trophy columns and their "has_" flags are set for rows
  // without one.
  if (source->hasColumn("score")) {
    shown->set("score", Numbers::Grouped(source->getInt("score")));
    return shown;
  }
  int trophy = 0;  // rows of "trophies", in the order of these columns
  for (const std::string column : {"first", "second", "third", "t10", "t25"}) {
    // The count is raised before it is used, so "first" reads row 1 and "t25" row 5. A missing row
    // counts as 0 and shows a blank with its flag off.
    auto row = _club->getRowSet("trophies").get(++trophy);
    const int amount = row ? row->getInt("amount") : 0;
    shown->set(column, amount > 0 ? Numbers::Grouped(amount) : " ");
    shown->set("has_" + column, amount > 0);
  }
  return shown;
}

void ChickletClubLeaderboard::tapMe() { ModalAllianceCard::Make(_club->id()); }

void ChickletClubLeaderboard::tapTrophy(int id) {
  ChickletAllianceCardTrophy::TapTrophy(*_club, id);
}

// --- Members ---

void ChickletClubMemberStats::describe(Class<ChickletClubMemberStats>& c) {
  c.operation("tapPlayed", &ChickletClubMemberStats::tapPlayed);
}

Held<TieInDataSource> ChickletClubMemberStats::process(Held<TieInDataSource> source) {
  auto club = Game::Me->alliance();
  const std::string words = Numbers::Grouped(source->getInt("word_count"));
  const std::string points = Numbers::Grouped(source->getInt("score"));
  source->set("wordCount", localized(Localization::NUM_WORDS_PLAYED, {words}));
  source->set("points", localized(Localization::NUM_POINTS, {points}));
  // True when the last board the member played is the one the club has now. Without a club it is
  // false, and the club is not touched.
  source->set("played", club && source->getInt("last_board") == club->getInt("current_board"));
  return source;
}

void ChickletClubMemberStats::tapPlayed() {
  const std::string name = lastDataSource()->getString("name");
  ModalMessage::Make(localized(Localization::PLAYED_CURRENT_BOARD, {name}));
}

void ChickletClubWordScore::describe(Class<ChickletClubWordScore>& c) {
  c.field("_avatarSwapper", &ChickletClubWordScore::_avatarSwapper);
}

Held<TieInDataSource> ChickletClubWordScore::process(Held<TieInDataSource> source) {
  // The swapper may be absent; the entry then shows the score without preparing a picture.
  if (_avatarSwapper) {
    Ref<Node> avatar = _avatarSwapper->run({source->getString("userid")});
    avatar->need<SharedAvatar>().disableTrophyDisplay();
  }
  return std::make_shared<TieInDataSource>(
      Map{{"score", Numbers::Grouped(source->getInt("score"))}});
}
