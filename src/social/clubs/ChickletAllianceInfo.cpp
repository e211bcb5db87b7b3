/*
 * Draws one member of a club and carries out kicks, promotions and demotions. The source, id and
 * rank that process stores are what the other methods work on, so it has to run first. A tap on
 * one of the three buttons asks for confirmation, sends a command and lets the reply redraw or
 * remove the row. The handlers of the replies hold a reference to the row's dispatcher rather than
 * to this object, and test it, as the list may have changed by then.
 */
#include "social/clubs/ChickletAllianceInfo.h"

#include <map>

#include "base/Numbers.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/MonoModal.h"
#include "core/helpers/FormatHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/socket/SocketManager.h"
#include "social/clubs/Alliance.h"
#include "social/people/Presence.h"
#include "social/people/Refusal.h"

void ChickletAllianceInfo::describe(Class<ChickletAllianceInfo>& c) {
  using T = ChickletAllianceInfo;
  c.field("_kickButton", &T::_kickButton).field("_promoteButton", &T::_promoteButton);
  c.field("_demoteButton", &T::_demoteButton);
  c.operation("tapKick", &T::tapKick)
      .operation("tapPromote", &T::tapPromote)
      .operation("tapDemote", &T::tapDemote);
  c.operation("tapPlayed", &T::tapPlayed);
}

// The cast to a reference throws std::bad_cast if the row belongs to anything but a club.
static const Alliance& clubOfRow(const TieInDataSource& source) {
  return dynamic_cast<const Alliance&>(source.ostrandRow()->rowSet().ostrandObject());
}

Held<TieInDataSource> ChickletAllianceInfo::process(Held<TieInDataSource> source) {
  _d = source;
  const OstrandRow& member = *source->ostrandRow();
  _id = member.getInt("userid");
  _rank = member.getInt("rank");
  auto rank = TypeSelect::Select("alliance_ranks", _rank);
  source->set("rank", rank ? rank->getString("name") : "").set("avatar", std::to_string(_id));

  const int64_t lastActive = member.getLong("last_active");
  const bool online = Presence::Within(lastActive, Presence::Lenient);
  const std::string away = FormatHelpers::TimeToHuman(ServerTime::Now() - lastActive, 2);
  source->set("onlineStatus", online ? localized(Localization::ONLINE_NOW)
                                     : localized(Localization::LAST_SEEN_AGO, {away}));
  source->set("onlineStatusColor", online ? Colour{0, 1, 0, 1} : Colour{1, 0, 0, 1});
  addContribution();
  offerButtons();
  return source;
}

// A member without a row in "event_stats" has 0 words and 0 points. To count as having played, he
// needs such a row, and its last board must be the club's current one.
void ChickletAllianceInfo::addContribution() {
  const Alliance& club = clubOfRow(*_d);
  auto stats = club.getRowSet("event_stats").get(_id);
  const std::string words = Numbers::Grouped(stats ? stats->getInt("word_count") : 0);
  _d->set("wordCount", localized(Localization::NUM_WORDS_PLAYED, {words}));
  _d->set("points", Numbers::Grouped(stats ? stats->getInt("score") : 0));
  _d->set("played", stats && stats->getInt("last_board") == club.getInt("current_board"));
}

// "can_demote_at" is the highest rank that the player may move down or put out.
void ChickletAllianceInfo::offerButtons() {
  // No permissions on the player's own row, nor for a player without a rank; the null then hides
  // all three buttons.
  auto mine = std::to_string(_id) == Game::Me->id() ? nullptr : clubOfRow(*_d).rankPermissions();
  const bool mayKick = mine && mine->getInt("can_demote_at") >= _rank;
  _kickButton->show(mayKick);
  // Rank 1 has nothing below it to move to. With "can_demote_at" 2 and "can_promote_to" 3, a
  // member of rank 1 may be kicked or promoted, one of rank 2 also demoted, and one of rank 3 none
  // of these.
  _demoteButton->show(mayKick && _rank >= 2);
  _promoteButton->show(mine && _rank < mine->getInt("can_promote_to"));
}

std::string ChickletAllianceInfo::about(const char* text) const {
  return localized(text, {_d->getString("name")});
}

void ChickletAllianceInfo::tapPlayed() {
  ModalMessage::Make(about(Localization::PLAYED_CURRENT_BOARD));
}

// After a refusal, too: somebody else may have moved the member, or put him out.
static void redraw(const Ref<TieInDispatcher>& row) {
  if (!row) return;
  // The last source still leads to the row set after the member has left it, so looking up the id
  // there tells whether to draw the row again or to remove it.
  const OstrandRow& member = *row->lastDataSource()->ostrandRow();
  if (member.rowSet().get(member.getString("userid")))
    row->redispatch();
  else
    destroy(row->node());
}

// A refusal leaves the decision to redraw, since the member may still be there. After a success
// the row goes without a look at the row set.
void ChickletAllianceInfo::tapKick() {
  constexpr int stays = -2;
  const std::map<int, std::string> reasons{{stays, about("{0} looks after this club and stays.")}};
  auto kicked = [reasons, row = Ref(node().get<TieInDispatcher>())](const auto& reply) {
    if (toldOfRefusal(reply, reasons))
      redraw(row);
    else if (row)
      destroy(row->node());
  };
  ModalConfirm::Warn(about(Localization::KICK_PLAYER_CONFIRM), localized("Remove"),
                     [id = _id, kicked] { ServerBase::AllianceKick(id, kicked); });
}

// The result of toldOfRefusal is not needed here, because redraw suits both outcomes.
void ChickletAllianceInfo::tapDemote() {
  auto demoted = [row = Ref(node().get<TieInDispatcher>())](const auto& reply) {
    toldOfRefusal(reply);
    redraw(row);
  };
  ModalConfirm::Make(about(Localization::DEMOTE_PLAYER_CONFIRM), {},
                     [id = _id, rank = _rank - 1, demoted] {
                       ServerBase::AllianceSetRank(id, rank, true, demoted);
                     });
}

// The rows that come with a refusal tell how many have the rank by now.
static std::string whyNotPromoted(const Alliance* club, const TypeRow& rank) {
  // A "max_count" of -1 means no limit. The text stays empty unless the limit explains the
  // refusal: with a limit of 5, four holders give "" and five give the sentence.
  const int most = rank.getInt("max_count");
  if (!club || most == -1 || club->holdersOf(rank.id()) < most) return "";
  return localized("Your club already has {0} members with the rank {1}.",
                   {most, rank.getString("name")});
}

// Into a rank that has no room, the player has to give up his own place there.
void ChickletAllianceInfo::tapPromote() {
  const Alliance& club = clubOfRow(*_d);
  const int id = _id, rank = _rank + 1;
  // There must be a row for the next rank, as it is read without a test. The button is offered
  // only below "can_promote_to".
  auto next = TypeSelect::Select("alliance_ranks", rank);
  const int most = next->getInt("max_count");
  // All three must hold: the rank has a limit, it is full, and the player is in it himself. With a
  // limit of 1 and the player as its holder, promoting a member of rank 3 to 4 costs him his own
  // 4.
  const bool stepsDown = most != -1 && club.holdersOf(rank) >= most && club.rank() == rank;
  std::string question = about(Localization::PROMOTE_PLAYER_CONFIRM);
  if (stepsDown)
    question += "\n\n" + localized(Localization::SELF_DEMOTE_WARNING, {next->getString("name")});

  // The dialog is looked up now, while the row is still in it; by the time of the reply the row
  // may be gone.
  auto promoted = [=, row = Ref(node().get<TieInDispatcher>()),
                   dialog = Ref(node().above<MonoModal>())](auto& reply) {
    if (toldOfRefusal(reply, false, whyNotPromoted(Game::Me->alliance().get(), *next)))
      return redraw(row);
    // This path returns before the message to the promoted member is sent.
    if (stepsDown) {  // the dialog offers what the player may no longer do
      if (dialog) dialog->close();
      return;
    }
    redraw(row);
    SocketManager::P2PSendMessage(std::to_string(id), "PROMOTE", {{"rank", rank}});
  };
  ModalConfirm::Make(question, {},
                     [=] { ServerBase::AllianceSetRank(id, rank, !stepsDown, promoted); });
}
