/*
 * Fetches a player's card from the server and shows his figures beside the own ones, with the
 * buttons that fit his relation to the player. Make opens the dialog in its loading state; the
 * reply leads to show, which stores _who and then fills the parts. dispatch works out _online and
 * _inLobby, so it has to run before determineButtons, which reads _online and _inGame. Actions
 * that change the relation either come back to determineButtons, which looks the relation up
 * afresh, or close the card.
 */
#include "social/card/ModalPlayerCard.h"

#include <vector>

#include "base/Numbers.h"
#include "core/assets/ImageHelpers.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SettingHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeRow.h"
#include "data/tables/TypeSelect.h"
#include "data/tables/TypeTable.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/system/LocalStore.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Text.h"
#include "main_screen/settings/ModalSettings.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/challenges/ModalP2PChallenge.h"
#include "server/commands/ServerBase.h"
#include "server/socket/SocketManager.h"
#include "server/transport/ServerRequest.h"
#include "server/transport/ServerTime.h"
#include "social/card/GameMuteButton.h"
#include "social/card/ModalGiftQuickPick.h"
#include "social/clubs/Alliance.h"
#include "social/clubs/ModalAllianceCard.h"
#include "social/friends/ChickletFriends.h"
#include "social/friends/RelationDialogs.h"
#include "social/inbox/ModalMessageCompose.h"
#include "social/people/PicturePicker.h"
#include "social/people/Presence.h"
#include "social/people/Refusal.h"
#include "social/people/Relation.h"

void ModalPlayerCard::describe(Class<ModalPlayerCard>& c) {
  using T = ModalPlayerCard;
  c.field("_friendMachine", &T::_friendMachine).field("_text", &T::_text).field("_them", &T::_them);
  c.field("_eventArea", &T::_eventArea)
      .field("_scoreValue", &T::_scoreValue)
      .field("_rankValue", &T::_rankValue);
  c.field("_tierValue", &T::_tierValue)
      .field("_tierIcon", &T::_tierIcon)
      .field("_statsTray", &T::_statsTray);
  c.field("_onlineBall", &T::_onlineBall).field("_offlineBall", &T::_offlineBall);
  c.field("_trophyGrid", &T::_trophyGrid).field("_trophiesArea", &T::_trophiesArea);
  c.field("_letterTileGrid", &T::_letterTileGrid).field("_letterTileArea", &T::_letterTileArea);
  c.field("_buttonChallenge", &T::_buttonChallenge)
      .field("_buttonCallOnline", &T::_buttonCallOnline);
  c.field("_buttonWaveObj", &T::_buttonWaveObj).field("_buttonWave", &T::_buttonWave);
  c.field("_buttonInviteClub", &T::_buttonInviteClub).field("_buttonMute", &T::_buttonMute);
  c.field("_buttonEditName", &T::_buttonEditName).field("_buttonEditAvatar", &T::_buttonEditAvatar);
  c.field("_buttonGift", &T::_buttonGift).field("_buttonUnfriend", &T::_buttonUnfriend);
  c.field("_buttonBlock", &T::_buttonBlock).operation("onAvatarCreated", &T::onAvatarCreated);
  c.operation("tapFriendRequest", &T::tapFriendRequest).operation("tapWave", &T::tapWave);
  // Two operation names lead to tapMessage, and further down tapBlock leads to tapUnfriend, so a
  // change to either method affects both of its buttons.
  c.operation("tapMessage", &T::tapMessage).operation("tapSendMessage", &T::tapMessage);
  c.operation("tapGift", &T::tapGift).operation("tapChallenge", &T::tapChallenge);
  c.operation("tapCallOnline", &T::tapCallOnline).operation("tapViewAlliance", &T::tapViewAlliance);
  c.operation("tapInviteClub", &T::tapInviteClub).operation("tapUnfriend", &T::tapUnfriend);
  c.operation("tapBlock", &T::tapUnfriend)
      .operation("doBlock", &T::doBlock)
      .operation("tapUnblock", &T::tapUnblock);
  c.operation("tapCancelRequest", &T::tapCancelRequest).operation("tapEditName", &T::tapEditName);
  c.operation("tapEditAvatar", &T::tapEditAvatar).states<StateLoading, StateLoaded>();
}

// --- Opening ---

Ref<ModalPlayerCard> ModalPlayerCard::Make(const User& who, bool isFacebook) {
  return Make(who.id(), isFacebook);
}

Ref<ModalPlayerCard> ModalPlayerCard::Make(const std::string& userId, bool isFacebook) {
  auto card = openDialog<ModalPlayerCard>("modal/modalPlayerCard");
  auto loaded = [card, userId, isFacebook](const Held<ServerRequest>& reply) {
    // A refusal closes the card while it is still in its loading state, and show never runs, so
    // _who stays unset.
    if (toldOfRefusal(reply)) return card->close();
    // An id of the social network is no user id here, so in that case the player is looked up by
    // the "userid" of the reply.
    card->show(userOf(isFacebook ? textForm(reply->field("userid")) : userId),
               reply->parsed()["event"]);
  };
  card->toState<StateLoading>();
  ServerBase::GetPlayerCard(userId, isFacebook, later(card.get(), loaded));
  return card;
}

bool ModalPlayerCard::isMe() const { return _who->id() == Game::Me->id(); }
std::string ModalPlayerCard::waveKey() const { return "wave_" + _who->id(); }

void ModalPlayerCard::show(Held<User> who, const Value& event) {
  _who = std::move(who);
  // The row is created if need be, so that there is something to listen to. An update that arrives
  // while the card is open then renews the name.
  _who->getOrCreateDefaultRow()->onUpdate.listen(
      this, [this](OstrandRow&) { _text->setText(_who->name()); });
  toState<StateLoaded>();

  auto players = Context::Get<LocalPlayerManager>();
  // Outside a match there is no player manager, and within one the players may not be assigned
  // yet; both are tested before upperPlayer is asked for. The mute button is set up only when this
  // card belongs to that opponent.
  _inGame = players && players->playersAssigned() && players->upperPlayer().userId() == _who->id();
  _buttonMute->node().show(_inGame);
  if (_inGame) _buttonMute->init(players->upperPlayer());

  auto club = Game::Me->alliance();
  // Without a club there is nothing to invite to, and a closed club offers no invitation either.
  _buttonInviteClub->show(club && club->joinRules() != Alliance::Closed);
  _buttonEditName->show(isMe());
  _buttonEditAvatar->node().show(isMe() && PicturePicker::Offered());
  dispatch();
  showEvent(event);
  showPossessions();
  showStats();
  determineButtons();
}

// A computer opponent is always there, and in the round of this very match.
void ModalPlayerCard::dispatch() {
  constexpr int firstComputer = 200, lastComputer = 500;  // ids of users
  const auto rounds = Context::Get<RoundManager>();
  const int id = Value(_who->id()).toInt().value_or(0);
  // The range of ids counts only while there is a RoundManager. In round 3 of a match, user 250 is
  // online with round 3 and so not in the lobby; outside a match the same id is judged by its own
  // data like any other.
  const bool computer = rounds && id >= firstComputer && id <= lastComputer;
  const int round = computer ? rounds->currentRound() : _who->getInt("current_round");
  const int64_t lastHeard = _who->val("last_request").toLong().value_or(0);
  _online = computer || Presence::Recent(*_who, lastHeard, Presence::Lenient);
  // A round of 0 or less means that an online player is in no match. The challenge button still
  // shows for one who is playing, and Challenge then explains why it can't be done.
  _inLobby = _online && round <= 0;
  _onlineBall->show(_online);
  _offlineBall->show(!_online);
  _buttonChallenge->show(_online && !isMe() && !rounds);

  const auto club = _who->alliance();
  node().need<TieInDispatcher>().dispatch(
      std::make_shared<TieInDataSource>(Map{{"avatar", _who->id()},
                                            {"name", _who->name()},
                                            {"them", isMe() ? "" : _who->name()},
                                            {"last_seen", Presence::Whereabouts(_online, round)},
                                            {"is_me", isMe()},
                                            {"buttonClub", bool(club)},
                                            {"buttonViewAlliance", bool(club)},
                                            {"club", club ? club->name() : ""}}));
}

void ModalPlayerCard::showEvent(const Value& event) {
  // An event that is no map, or a tier that the table doesn't have, leaves tier null. The whole
  // event area is then hidden and its texts are not touched.
  auto tier = event.isMap() ? TypeSelect::Select("tiered_rewards", event["tier"]) : nullptr;
  _eventArea->show(bool(tier));
  if (!tier) return;
  _scoreValue->setText(Numbers::Grouped(event["points"].toLong().value_or(0)));
  _rankValue->setText(Numbers::Grouped(event["rank"].toLong().value_or(0)));
  _tierValue->setText(tier->getString("name"));
  ImageHelpers::SetImage(*_tierIcon, tier->getString("sprite"));
}

void ModalPlayerCard::showPossessions() {
  const OstrandRowSet &trophies = _who->getRowSet("trophies"),
                      &tiles = _who->getRowSet("letter_tiles");
  _trophiesArea->show(trophies.sum("amount") != 0);
  _trophyGrid->fillWith(trophies.sort("sort_order"));
  _letterTileArea->show(tiles.sum("amount") > 0);
  // A tile with the amount 3 is handed over three times, so it appears as three tiles rather than
  // one with a count. A negative amount is raised to 0 first, since as a size_t it would become a
  // huge length.
  for (const auto& tile : tiles.toList())
    _letterTileGrid->fillWith(std::vector(size_t(std::max(0, tile->getInt("amount"))), tile));
}

// Of "stats", where "best_word" has a text in the column of the counts.
static Value figureOf(const User& user, std::string_view stat) {
  if (stat != "best_word") return user.statistic(stat);
  auto row = user.getRowSet("stats").get(stat);
  // A missing row and the text "0" both mean that there is no best word yet, and show as "-".
  return row && row->getString("c") != "0" ? row->getString("c") : "-";
}

void ModalPlayerCard::showStats() {
  static constexpr std::pair<const char*, const char*> lines[] = {
      {Localization::LONGEST_LOGIN_STREAK, "streak_best"},
      {"Games Played", "plays"},
      {"Games Won", "wins"},
      {"Total Points", "total_points"},
      {"Words Played", "words_played"},
      {"Best Word", "best_word"},
      {"Best Game", "best_game_score"},
      {"Spells Casted", "spells"},
      {"Club Words", "club_words"},
      {"Club Points", "club_points"},
      {"Puzzles Completed", "puzzle_count"},
      {"Best Win Streak", "win_streak_best"},
      {"Puzzle Pieces Found", "pp_found"},
      {"Gifts Sent", "gifts_sent"}};
  // The left column is for the other player and the right one for the own figures. On one's own
  // card the left stays empty, so that the same numbers don't stand there twice.
  for (const auto& [name, stat] : lines) {
    _statsTray->addDefaultChicklet(
        std::make_shared<TieInDataSource>(Map{{"name", localized(name)},
                                              {"leftValue", isMe() ? "" : figureOf(*_who, stat)},
                                              {"rightValue", figureOf(*Game::Me.get(), stat)}}));
  }
}

// Can be called again at any time after show, as it asks for the relation anew and sets each
// button from it. Callers use it after a request, when the relation may have changed.
void ModalPlayerCard::determineButtons() {
  const std::string relation = Relation::With(_who->id());
  const bool friends = relation == Relation::Friend;
  _them->show(!isMe());
  _buttonWaveObj->show(friends && _online);
  // The store holds the time from which waving is possible again. With nothing stored the text is
  // "0", which lies before now, so the button is active.
  _buttonWave->setInteractable(Value(LocalStore::Text(waveKey(), "0")).toLong() <
                               ServerTime::Now());
  _buttonCallOnline->node().show(!_online && !_inGame && relation != Relation::None);
  _buttonGift->show(friends);
  _buttonUnfriend->show(friends);
  _buttonBlock->show(!friends);

  // One's own card is tested first, whatever the relation says. The last branch takes all that is
  // neither friend, none nor blocked as pending, except Blockee, for which the machine keeps the
  // state it had.
  if (isMe())
    _friendMachine->toState<StateMe>();
  else if (friends)
    _friendMachine->toState<StateFriends>();
  else if (relation == Relation::None)
    _friendMachine->toState<StateNotFriends>();
  else if (relation == Relation::Blocked)
    _friendMachine->toState<StateBlocked>();
  else if (relation != Relation::Blockee)
    _friendMachine->toState<StatePending>();  // in either direction
  // Comes last because it counts the buttons that are shown, which the lines above have just
  // decided.
  sizeButtons();
}

// One alone is wider than two side by side.
void ModalPlayerCard::sizeButtons() {
  std::vector<Node*> buttons;
  // Only elements that are shown themselves count. One such button gets a width of 540, and two
  // get 432 each.
  for (Node* button : _friendMachine->node().children())
    if (button->isElement() && button->ownShown()) buttons.push_back(button);
  for (Node* button : buttons) button->setSize({buttons.size() == 1 ? 540.0f : 432.0f, 116});

  // The actions stand well apart, but for six there is less room.
  Row& actions = _buttonWaveObj->parent()->need<Row>();
  const auto count = std::ranges::count_if(actions.node().children(), &Node::ownShown);
  actions.setSpacing({count < 6 ? 34.0f : 8.0f, 0});
}

// The picture would only open this card again; its trophies still tell of the league.
void ModalPlayerCard::onAvatarCreated(Node* avatar) {
  if (Node* picture = avatar->find("frame")) picture->add<Group>().interactable = false;
}

// --- With another player ---

void ModalPlayerCard::Challenge(Held<User> who, bool inLobby) {
  // The flag comes from the caller and isn't checked again here. The card passes _inLobby, as
  // dispatch found it when the card was shown.
  if (inLobby)
    PlayState::AskBeforeAnother([who] { ModalP2PChallenge::Make(who); });
  else
    ModalMessage::Sorry(localized("You can only challenge someone when they are in the lobby"));
}

void ModalPlayerCard::tapMessage() { ModalMessageCompose::Make(_who->id()); }
// The -1 means that no piece is marked, as nobody has asked for a certain one.
void ModalPlayerCard::tapGift() { ModalGiftQuickPick::Make(_who->id(), -1); }
void ModalPlayerCard::tapCallOnline() { ChickletFriends::CallOnline(*_who, _buttonCallOnline); }

void ModalPlayerCard::tapViewAlliance() {
  if (auto club = _who->alliance()) ModalAllianceCard::Make(club->id());
}

void ModalPlayerCard::askForTile(const OstrandRow& tile) {
  // On one's own card a tile does nothing, as there is nobody else to ask.
  if (isMe()) return;
  const std::string letter = tile.type()->getString("letter");
  ModalMessageCompose::Make(
      _who->id(),
      localized("I am looking for a \"{0}\" club tile.  Are you interested in trading yours?",
                {letter}));
}

void ModalPlayerCard::tapWave() {
  SocketManager::P2PSendMessage(_who->id(), "HI");
  // Stores the end of the pause, not the time of the wave: with a setting of 60 seconds, a wave at
  // 1000 stores 1060. The key contains the user's id, so each player has a pause of his own.
  LocalStore::Set(waveKey(), std::to_string(ServerTime::Now() +
                                            SettingHelpers::settingInt(Setting::WaveSeconds)));
  _buttonWave->setInteractable(false);
}

void ModalPlayerCard::tapInviteClub() {
  auto club = Game::Me->alliance();
  // The club is read again at the tap rather than taken from show, and a player who is already in
  // it gets no question.
  if (!club || _who->alliance() == club) return;
  const std::string question =
      localized("Invite {0} to join your club ({1})?", {_who->name(), club->name()});
  // The callback holds the user and not the card, so the invitation doesn't depend on the card
  // still being open when the question is answered.
  ModalConfirm::Make(question, {}, [who = _who] {
    ServerBase::AllianceInvite(*who, afterLetter(who->id(), localized("Invitation Sent!")));
  });
}

// --- The relation ---

void ModalPlayerCard::tapFriendRequest() {
  // The pending state is entered at once, without waiting for the answer. determineButtons then
  // replaces it with whatever the relation really is.
  _friendMachine->toState<StatePending>();
  Relation::Ask(_who->id(), later(this, [this] { determineButtons(); }));
}

void ModalPlayerCard::tapUnfriend() {
  // The buttons are set again whenever that dialog closes, whatever was chosen in it, because the
  // relation is simply looked up once more.
  ModalUnfriend::Make(_who)->onClose.listen(this, [this] { determineButtons(); });
}

void ModalPlayerCard::doBlock() {
  // If blocking fails, the card stays open with its buttons as they were. The message needs no
  // card, so it appears even if the card has gone in the meantime.
  Relation::Block(_who->id(), [card = Ref(this)](bool done) {
    if (done) ModalMessage::Make(localized(Localization::PLAYER_BLOCKED));
    if (done && card) card->close();
  });
}

// Command is the server's command that ends the relation, and question has {0} where the name
// goes. The id is copied into the callback, which therefore doesn't reach through the card for it.
template <class Command>
void ModalPlayerCard::endRelation(const char* question) {
  const Action ended = later(this, [this] { determineButtons(); });
  ModalConfirm::Make(localized(question, {_who->name()}), {},
                     [id = _who->id(), ended] { Relation::End<Command>(id, ended); });
}

void ModalPlayerCard::tapUnblock() {
  endRelation<ServerBase::FriendListUnblock>("Are you sure you would like to unblock {0}?");
}

void ModalPlayerCard::tapCancelRequest() {
  endRelation<ServerBase::FriendListCancelRequest>(
      "Are you sure you would like to cancel your friend request to {0}?");
}

// --- One's own ---

void ModalPlayerCard::tapEditName() { ModalSettings::editName(Game::Me->name()); }

void ModalPlayerCard::tapEditAvatar() {
  // The button stays off from the tap until over is called, so that two pictures can't be under
  // way at once. Each way out has to call it: an empty picture does so directly, an upload after
  // its reply, refused or not.
  _buttonEditAvatar->setInteractable(false);
  Action over = later(this, [this] { _buttonEditAvatar->setInteractable(true); });
  PicturePicker::Pick([over](const std::string& png) {
    if (png.empty()) return over();
    ServerBase::AvatarUpload(png, [over](const auto& reply) {
      toldOfRefusal(reply);
      over();
    });
  });
}
