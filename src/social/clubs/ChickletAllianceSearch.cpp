/*
 * Shows a club that a search has found and lets the player join it. A row accepts taps in
 * StateNormal; StateJoining lasts from tapJoin to the reply and blocks joining through any row of
 * the same list. The reply closes the socket in either case, and a success hands ClubWasJoined to
 * showOutcome. That function sees to the upkeep of the new club, opens its screen and tells the
 * shared panel.
 */
#include "social/clubs/ChickletAllianceSearch.h"

#include <algorithm>

#include "base/Utf8.h"
#include "club_board/panel/SharedPanelClub.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/reports/AnalyticsWrapper.h"
#include "server/socket/SocketManager.h"
#include "social/chat/SharedChatClient.h"
#include "social/clubs/AllianceSync.h"
#include "social/clubs/ModalAllianceCard.h"
#include "social/clubs/ModalAllianceInfo.h"
#include "social/clubs/ModalAllianceSearch.h"
#include "social/people/Refusal.h"

void ChickletAllianceSearch::describe(Class<ChickletAllianceSearch>& c) {
  c.operation("tapMe", &ChickletAllianceSearch::tapMe)
      .operation("tapJoin", &ChickletAllianceSearch::tapJoin);
  c.states<StateNormal, StateJoining>();
}

Held<TieInDataSource> ChickletAllianceSearch::process(Held<TieInDataSource> source) {
  const std::string description = source->getString("description");
  source->set("description", description.empty() ? localized("No Description")
                                                 : Alliance::InMyLanguage(description));
  // An empty passcode fills the missing column, so that tapJoin can read it for each club.
  if (!source->hasColumn("passcode")) source->set("passcode", "");  // only who knows it is told
  source->set("avatar", source->getString("id"));
  source->set("memberCount", Alliance::MembersText(source->getString("members")));
  // A row that is dispatched anew starts out ready for taps, even if it was joining before.
  toState<StateNormal>();
  return source;
}

void ChickletAllianceSearch::tapMe() {
  if (state<StateNormal>()) ModalAllianceCard::Make(lastDataSource()->getString("id"));
}

// In English: each reader's device translates it. He himself is looking at his new club.
static void greetTheClub() {
  SharedChatClient::InjectMessage(
      SharedChatClient::MessageType::System, SharedChatClient::ClubRoom,
      Utf8::Format(Localization::ALLIANCE_MEMBER_JOINED, {Game::Me->name()}), false);
}

// The search starts at the parent, so it covers this row and its siblings. While club 12 is
// joining, a tap on club 40 finds it and does nothing.
bool ChickletAllianceSearch::oneIsJoining() const {
  auto isJoining = [](const ChickletAllianceSearch* club) {
    return bool(club->state<StateJoining>());
  };
  return std::ranges::any_of(node().parent()->allBelow<ChickletAllianceSearch>(), isJoining);
}

// The player is a member also when the search has been closed or repeated meanwhile.
void ChickletAllianceSearch::tapJoin() {
  constexpr float untilReconnected = 3;  // with the club's room, where the greeting goes
  if (oneIsJoining()) return;
  toState<StateJoining>();
  // Only the change of state needs the row, so the handler holds a reference that it tests instead
  // of this; the rest works without the list.
  auto answered = [row = Ref(this)](const auto& reply) {
    if (row) row->toState<StateNormal>();
    // The greeting needs a connection that includes the club's room, so the old one is closed here
    // and the greeting waits 3 seconds for the next.
    SocketManager::Close();
    if (toldOfRefusal(reply, false, localized(Localization::ALLIANCE_JOIN_ERROR))) return;
    AnalyticsWrapper::Custom("join_club");
    Game::DelayedCallback(greetTheClub, untilReconnected);
    showOutcome(*reply, ClubWasJoined);
    MonoModal::CloseModalsOfType<ModalAllianceSearch>();
  };
  ServerBase::AllianceJoin(lastDataSource()->getInt("id"), lastDataSource()->getString("passcode"),
                           answered);
}

void ChickletAllianceSearch::ClubWasJoined() {
  // With an AllianceSync the screen opens after maintain has been through its kicks, demotions and
  // promotions, and so shows the members as they are then. Without one it opens at once.
  if (auto sync = Context::Get<AllianceSync>())
    sync->maintain(later(sync.get(), ModalAllianceInfo::Make));
  else
    ModalAllianceInfo::Make();
  // This does not wait for maintain to finish.
  SharedPanelClub::ClubJoined();
}

// The socket notices a new club by itself and signs in anew.
void ChickletAllianceSearch::InvitationWasAccepted() { SharedPanelClub::ClubJoined(); }
