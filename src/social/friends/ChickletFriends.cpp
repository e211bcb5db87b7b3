/*
 * Shows one person in a list of friends and carries out the taps on him. process() reads whom and
 * in which mode, works out relation and presence, and then listens to the friend rows and to the
 * user's own row. detectState() turns mode, choice and relation into one of seven states. Taps
 * that change a relation lock the chicklet until the answer: asking and ending read the relation
 * again, while a reply to a request waits for the row to change.
 */
#include "social/friends/ChickletFriends.h"

#include "core/dialogs/ModalConfirm.h"
#include "core/helpers/ConversionHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "server/commands/Server.h"
#include "social/card/ModalGiftQuickPick.h"
#include "social/card/ModalPlayerCard.h"
#include "social/friends/ModalFriends.h"
#include "social/inbox/ModalMessageCompose.h"
#include "social/people/Presence.h"
#include "social/people/Refusal.h"

void ChickletFriends::describe(Class<ChickletFriends>& c) {
  using T = ChickletFriends;
  c.field("_onlineText", &T::_onlineText).field("_onlineImage", &T::_onlineImage);
  c.field("_buttonChallenge", &T::_buttonChallenge).field("_buttonCall", &T::_buttonCall);
  c.field("_chosenGround", &T::_chosenGround);
  // A tap on the picture does the same as one on the chicklet.
  c.operation("tapMe", &T::tapMe)
      .operation("tapFriendPic", &T::tapMe)
      .operation("tapMessage", &T::tapMessage);
  c.operation("tapGift", &T::tapGift)
      .operation("tapChallenge", &T::tapChallenge)
      .operation("tapCall", &T::tapCall);
  c.operation("tapAddFriend", &T::tapAddFriend).operation("tapCancelRequest", &T::tapCancelRequest);
  c.operation("tapReplyFriend", &T::tapReplyFriend)
      .operation("tapRemoveFriend", &T::tapRemoveFriend);
  c.operation("tapUnblock", &T::tapUnblock).operation("tapSelect", &T::tapSelect);
  c.states<StateFriends, StateAsked, StatePending, StateNotFriends, StateBlocked, StateSelectable,
           StateSelected>();
}

// --- What it shows ---

// Its data says whom it shows, in which of ModalFriends's modes, and whether he is already chosen
// there. It follows the whole row set, since a stranger has no row yet.
Held<TieInDataSource> ChickletFriends::process(Held<TieInDataSource> source) {
  _friendId = source->getString("userId");
  _mode = source->getString("mode");
  _preSelect = source->getBool("preSelect");
  _friendState = Relation::With(_friendId);
  _who = userOf(_friendId);
  source->set("avatar", _friendId);
  // Both calls read the fields set above: userUpdate() needs _who, detectState() the mode, the
  // choice and the relation.
  userUpdate();
  detectState();

  OstrandRowSet& friends = Game::Me->getRowSet("friends");
  _rowUpdated = friends.onUpdate.add(this, [this](OstrandRow& row) { rowUpdated(row); });
  _rowDeleted = friends.onBeforeDelete.add(this, [this](OstrandRow& row) { rowDeleted(row); });
  _userUpdated =
      _who->getOrCreateDefaultRow()->onUpdate.add(this, [this](OstrandRow&) { userUpdate(); });
  return source;
}

// The mode goes before the relation. In "MultiSelect" a chosen person is Selected and an unchosen
// one Selectable; another mode than "Explore" is Selectable too. The relation counts only in
// "Explore", where whatever is none of the four named cases is a friend.
void ChickletFriends::detectState() {
  _chosenGround->show(_preSelect);
  if (_mode == "MultiSelect" && _preSelect)
    toState<StateSelected>();
  else if (_mode != "Explore")
    toState<StateSelectable>();
  else if (_friendState == Relation::None)
    toState<StateNotFriends>();
  else if (_friendState == Relation::Pending)
    toState<StatePending>();
  else if (_friendState == Relation::Asked)
    toState<StateAsked>();
  else if (_friendState == Relation::Blocked)
    toState<StateBlocked>();
  else
    toState<StateFriends>();
}

void ChickletFriends::rowUpdated(const OstrandRow& row) {
  // The event comes for every row of the set, so other people's are passed over, and so are
  // changes that leave the relation as it was.
  if (row.getString("userid") != _friendId || Relation::Of(row) == _friendState) return;
  _friendState = Relation::Of(row);
  detectState();
}

// Runs before the deletion, while the row's user id and relation can still be read. A row that
// stood for no relation leaves the chicklet in place.
void ChickletFriends::rowDeleted(const OstrandRow& row) {
  if (row.getString("userid") != _friendId || Relation::Of(row) == Relation::None) return;
  MonoTray::Drop(node());
}

void ChickletFriends::userUpdate() {
  // A user without a last request counts as 0.
  updateOnlineText(_who->val("last_request").toLong().value_or(0), _who->getInt("current_round"));
}

void ChickletFriends::updateOnlineText(int64_t lastRequest, int currentRound) {
  const bool online = Presence::Recent(*_who, lastRequest, Presence::Strict);
  // In the lobby means online and in no round: online with round 3 is not, and offline is not
  // whatever the round says.
  _inLobby = online && currentRound <= 0;
  _onlineText->setText(Presence::Whereabouts(online, currentRound));
  _onlineImage->setColour(online ? Colour{0, 1, 0, 1} : Colour{0.5f, 0.5f, 0.5f, 1});
  // Exactly one of the two is offered: a challenge to someone online, a call to someone who is
  // not.
  _buttonChallenge->show(online);
  _buttonCall->node().show(!online);
}

// --- Taps ---

void ChickletFriends::CallOnline(const User& user, Ref<Button> button) {
  // Disabled until the answer, so that one tap sends one call.
  button->setInteractable(false);
  const std::string told = localized("We've called {0} online!", {user.name()});
  // The button is held by a Ref and checked, since the list may have been refilled before the
  // answer. The message is told either way.
  auto answered = [button, tell = afterLetter(user.id(), told)](const auto& reply) {
    if (button) button->setInteractable(true);
    tell(reply);
  };
  Server::LobbyCallOnline(ConversionHelpers::ToInt32(user.id()), answered);
}

void ChickletFriends::tapMe() { ModalPlayerCard::Make(_friendId, false); }
void ChickletFriends::tapMessage() { ModalMessageCompose::Make(_friendId); }
void ChickletFriends::tapGift() { ModalGiftQuickPick::Make(_friendId, -1); }
void ChickletFriends::tapChallenge() { ModalPlayerCard::Challenge(_who, _inLobby); }

void ChickletFriends::tapSelect() {
  // Works only inside a ModalFriends, which is looked up among the nodes above.
  ModalFriends& dialog = *node().above<ModalFriends>();
  if (_mode != "MultiSelect") return dialog.wasSelected(_who);
  // The dialog decides and returns whether he is chosen now, so the chicklet follows it instead of
  // flipping its own flag.
  _preSelect = dialog.multiSelect(_who);
  detectState();
}

// Turns the whole group off, so that no other tap on this person gets in while a request is out.
void ChickletFriends::lock(bool locked) { node().need<Group>().interactable = !locked; }

// After any answer. Who has asked us meanwhile is a friend at once, say.
void ChickletFriends::followRelation() {
  lock(false);
  // Read anew instead of assumed from the command that was sent.
  _friendState = Relation::With(_friendId);
  detectState();
}

void ChickletFriends::tapAddFriend() {
  lock(true);
  Relation::Ask(_friendId, later(this, [this] { followRelation(); }));
}

template <class Command>
void ChickletFriends::endRelation() {
  lock(true);
  Relation::End<Command>(_friendId, later(this, [this] { followRelation(); }));
}

void ChickletFriends::tapCancelRequest() { endRelation<ServerBase::FriendListCancelRequest>(); }
void ChickletFriends::tapUnblock() { endRelation<ServerBase::FriendListUnblock>(); }

void ChickletFriends::tapRemoveFriend() {
  ModalConfirm::Warn(localized(Localization::UNFRIEND_CONFIRM, {_who->name()}),
                     localized("Unfriend"),
                     later(this, [this] { endRelation<ServerBase::FriendListUnfriend>(); }));
}

void ChickletFriends::tapReplyFriend(int value) {
  const auto reply = Relation::Reply(value);
  // Blocking asks first; the other replies go out at once.
  if (reply != Relation::Reply::Block) return answer(reply);
  ModalConfirm::Warn(localized(Localization::BLOCK_CONFIRM, {_who->name()}), localized("Block"),
                     later(this, [this, reply] { answer(reply); }));
}

// The new state comes with the relation's row.
void ChickletFriends::answer(Relation::Reply reply) {
  lock(true);
  // Unlocks but sets no state: rowUpdated() does that when the row changes. The list is synced
  // after a failure even if the chicklet has gone.
  Relation::Answer(_friendId, reply, [view = Ref(this)](bool done) {
    if (view) view->lock(false);
    if (!done) ServerBase::FriendListSync();  // the request may have been withdrawn
  });
}
