/*
 * Shows names, points, rounds, avatars, remaining time and emotes of both players during a match.
 * Make builds the board before the players are known; playersReady then creates the two
 * SideControllers, and methods that may be called earlier check for them. The avatars arrive
 * either by flight, through onEndOfPreGameAnimation, or directly, through reconnectSetup. Both
 * ways end in setUpEmotes for players who have emotes, and until then the emote methods do
 * nothing.
 */
#include "match_screen/controls/SharedScoreboard.h"

#include <algorithm>

#include "base/Utf8.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "data/rows/OstrandRowSet.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "main_screen/avatars/SharedAvatar.h"
#include "match/players/LocalPlayerManager.h"
#include "match/rooms/OpponentConnectionManager.h"
#include "match_screen/assembly/SharedBackground.h"
#include "match_screen/controls/SideController.h"
#include "match_screen/emotes/ModalSettingsInGame.h"
#include "match_screen/emotes/SharedEmote.h"
#include "match_screen/emotes/SharedEmotes.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/flights/ABAnimation.h"

void SharedScoreboard::describe(Class<SharedScoreboard>& c) {
  using Board = SharedScoreboard;
  c.field("_timeLeftBar", &Board::_timeLeftBar).field("_surrenderFlag", &Board::_surrenderFlag);
  c.field("_enoughTime", &Board::_enoughTime).field("_littleTime", &Board::_littleTime);
  c.field("_pendingPoints", &Board::_pendingPoints).field("_playerPlaying", &Board::_playerPlaying);
  c.field("_leftPoints", &Board::_leftPoints).field("_rightPoints", &Board::_rightPoints);
  c.field("_leftName", &Board::_leftName).field("_rightName", &Board::_rightName);
  c.field("_leftGlowBox", &Board::_leftGlowBox).field("_rightGlowBox", &Board::_rightGlowBox);
  c.field("_leftGlow", &Board::_leftGlow).field("_rightGlow", &Board::_rightGlow);
  c.field("_leftRounds", &Board::_leftRounds).field("_rightRounds", &Board::_rightRounds);
  c.field("_leftAvatarContainer", &Board::_leftAvatarContainer);
  c.field("_rightAvatarContainer", &Board::_rightAvatarContainer);
  c.field("_leftEmotePosition", &Board::_leftEmotePosition)
      .field("_rightEmotePosition", &Board::_rightEmotePosition);
  c.field("_emoteButton", &Board::_emoteButton).field("_settingsButton", &Board::_settingsButton);
  c.field("_awaySign", &Board::_awaySign);
  c.operation("tapEmotes", &Board::tapEmotes).operation("tapSettings", &Board::tapSettings);
  c.states<StateNoOnesTurn, StateControlledTurn, StateUncontrolledTurn>();
}

Ref<SharedScoreboard> SharedScoreboard::Make() {
  auto board = FactoryHelpers::create<SharedScoreboard>(
      SharedBackground::InLayout("shared/sharedScoreboard"));
  board->make();
  return board;
}

// A new player has enough to learn.
static bool hasEmotes() { return Game::Me->statistic("plays") > 1; }

void SharedScoreboard::make() {
  toState<StateNoOnesTurn>();
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
  // Hidden by its scale, not switched off: it grows in after the avatars have landed, or is set to
  // 1 on a reconnect.
  _emoteButton->setScale(0);
  // Without emotes the settings button moves to x = 0 and keeps its height, so that no gap is left
  // beside it.
  if (!hasEmotes()) _settingsButton->setAnchored({0, _settingsButton->anchored().y});
  // Not by the template: the button leaves the scoreboard in the end.
  _emoteButton->need<Button>().clicked.listen(this, [this] { tapEmotes(); });
}

void SharedScoreboard::start() {
  // The first zero is simply set, since counting up to it would mean nothing.
  _pendingPoints->setValue(0, PolishingTextTween::AnimationMode::Never);
  Context::Get<LocalPlayerManager>()->whenReady(this, [this] { playersReady(); });
}

void SharedScoreboard::playersReady() {
  using Parts = SideController::Parts;
  auto players = Context::Get<LocalPlayerManager>();
  // The lower player is shown on the left and the upper one on the right. The rest of the board
  // relies on this, as absence, surrender and incoming emotes are shown on the right.
  _leftSide = std::make_shared<SideController>(
      *this, players->lowerPlayer(),
      Parts{_leftGlow, _leftGlowBox, _leftName, _leftPoints, _leftRounds});
  _rightSide = std::make_shared<SideController>(
      *this, players->upperPlayer(),
      Parts{_rightGlow, _rightGlowBox, _rightName, _rightPoints, _rightRounds});
  Context::Get<OpponentConnectionManager>()->onStateChanged.listen(
      this, [this](auto&&...) { showAbsence(); });
  // The opponent may have been away before anyone listened, so the sign is brought up to date once
  // by hand.
  showAbsence();
}

// So that nobody waits for a clock without knowing why. Who has given up is not waited for.
void SharedScoreboard::showAbsence() {
  const bool hasLeft = Context::Get<OpponentConnectionManager>()->opponentAway();
  // The flag's own setting is what counts here, so opponentSurrendered has to show the flag before
  // it calls this.
  const bool away = hasLeft && !_surrenderFlag->ownShown();
  _awaySign->show(away);
  _rightSide->showAway(away);
}

void SharedScoreboard::animateScores() {
  // Both sides are made together in playersReady, so the left one stands for both. Before that
  // there is nothing to animate.
  if (!_leftSide) return;
  _leftSide->animate();
  _rightSide->animate();
}

void SharedScoreboard::setTimeLeftPercent(float share) {
  constexpr float little = 0.25f;
  share = std::clamp(share, 0.0f, 1.0f);
  // Exactly a quarter still counts as enough time; 0.24 gets the other picture.
  const auto& look = share < little ? _littleTime : _enoughTime;
  if (_timeLeftBar->sprite() != look) _timeLeftBar->setSprite(look);
  // While the bar refills, new shares are dropped, or they would fight with the tween. With the
  // bar at 0.1 and a share of 1, it climbs for 0.25 seconds; a later call with 0.97 then sets it
  // directly. The caller therefore has to keep calling as time passes.
  if (_refill.running()) return;
  if (share > _timeLeftBar->fill())  // a new turn, or time that a spell has bought
    _refill = Tween::Fill(_timeLeftBar, share, 0.25f);
  else
    _timeLeftBar->setFill(share);
}

void SharedScoreboard::opponentSurrendered() {
  _surrenderFlag->show();
  _surrenderFlag->toLast();
  // Before the players are ready there is no right side to update. playersReady calls showAbsence
  // itself and will see the flag then.
  if (_rightSide) showAbsence();
}

void SharedScoreboard::tapSettings() { ModalSettingsInGame::Make(); }

// --- Avatars ---

// Fills the container, wherever the avatar comes from.
static void seat(Node& avatar, Node& container) {
  avatar.setParent(&container);
  // Anchors in opposite corners with no size delta stretch the avatar over the whole container.
  // The parent is set first, since anchors are measured against it.
  avatar.setAnchors({0, 0}, {1, 1});
  avatar.setSizeDelta({});
  avatar.setAnchored({});
  avatar.setScale(1);
  if (auto* group = avatar.get<Group>()) group->interactable = true;
}

Sequence SharedScoreboard::flyIn(const std::string& name, Ref<Node> container) {
  Ref<Node> avatar = ABAnimation::PGet(name);
  // Taken off the register, because from here on the scoreboard keeps the avatar.
  ABAnimation::PDeregister(name);
  // Without a registered avatar the sequence is empty, so whatever the caller adds to it has no
  // flight to wait for.
  if (!avatar) return {};
  // The size delta depends on the anchors and need not equal the size, so the difference is added
  // to it. An avatar 80 wide in a container of 120 grows by 40, whatever its anchors are.
  const Vector growth = container->rect().size() - avatar->rect().size();
  return ABAnimation::Anim_ArcDown(Sequence(), avatar, container, 1)
      .join(Tween::Size(avatar, avatar->sizeDelta() + growth, 1))
      .join(Tween::Scale(avatar, 1, 1))
      .join(Tween::Turn(avatar, {}, 1))
      .call(later(this, [avatar, container] { seat(*avatar, *container); }));
}

void SharedScoreboard::onEndOfPreGameAnimation(std::function<void()> callback) {
  // The two flights take a second each and run side by side. Only the opponent's sequence is kept,
  // and the sound, the emotes and the callback are all hung on it.
  flyIn("myAv", _leftAvatarContainer);
  Sequence theirs = flyIn("theirAv", _rightAvatarContainer);
  TweenHelpers::AppendSound(theirs, "sfxAvatarSlam").call(later(this, [this] { clearTrophies(); }));
  if (hasEmotes()) {
    theirs.append(Tween::Scale(_emoteButton, 1, 0.25f).ease(Ease::OutBack));
    theirs.call(later(this, [this] { setUpEmotes(); }));
  }
  // Added last, so the callback comes after the emotes have been set up, or right after the
  // trophies are cleared if there are none.
  theirs.then(later(this, std::move(callback)));
}

void SharedScoreboard::reconnectSetup() {
  auto players = Context::Get<LocalPlayerManager>();
  // There was no opening animation to hand over avatars, so new ones are made from the user ids.
  // The players must be ready by now.
  seat(SharedAvatar::Make(players->lowerPlayer().userId())->node(), *_leftAvatarContainer);
  seat(SharedAvatar::Make(players->upperPlayer().userId())->node(), *_rightAvatarContainer);
  clearTrophies();
  if (!hasEmotes()) return;
  _emoteButton->setScale(1);
  nextFrame(later(this, [this] { setUpEmotes(); }));  // when the scoreboard has been laid out
}

void SharedScoreboard::clearTrophies() {
  // Searches below the scoreboard, so it finds only avatars that have been seated. Both callers
  // therefore seat them first.
  for (SharedAvatar* avatar : node().allBelow<SharedAvatar>()) avatar->disableTrophyDisplay();
}

// --- Emotes ---

void SharedScoreboard::setUpEmotes() {
  // The left emote has to exist before _emotes, which is given a reference to it. The right one
  // doubles as the sign that emotes can be received, see opponentIsHeard.
  _emoteRight = SharedEmote::Make(false, *_rightEmotePosition);
  _emoteLeft = SharedEmote::Make(true, *_leftEmotePosition);
  _emotes = SharedEmotes::Make(_leftEmotePosition->worldPosition(), _emoteButton->need<Button>(),
                               *_emoteLeft);
}

void SharedScoreboard::tapEmotes() {
  // A tap while the button is still growing in comes before setUpEmotes and is ignored.
  if (_emotes) _emotes->open();
}

bool SharedScoreboard::opponentIsHeard() const {
  // The test for _emoteRight comes first and covers messages that arrive before setUpEmotes, as
  // well as new players, for whom it is not made at all.
  return _emoteRight && !Context::Get<LocalPlayerManager>()->upperPlayer().muted();
}

void SharedScoreboard::opponentEmote(int id) {
  if (opponentIsHeard()) _emoteRight->show(id);
}

void SharedScoreboard::injectChat(const std::string& message) {
  constexpr size_t longest = 30;
  if (!opponentIsHeard()) return;
  const bool fits = Utf8::Length(message) <= longest;
  // Three characters are kept free for the dots: a message of 30 is shown whole, one of 31 is cut
  // to 27 and ends up 30 long again. Length and cut go by Utf8, not by bytes, so no character is
  // split.
  _emoteRight->show(fits ? message : std::string(Utf8::Cut(message, longest - 3)) + "...");
}

std::vector<Node*> SharedScoreboard::emoteViews() const {
  // setUpEmotes makes all of them in one go, so _emotes answers for the others too. Without it
  // even the button is left out of the list.
  if (!_emotes) return {};
  return {_emoteButton.get(), &_emoteLeft->node(), &_emotes->node(), &_emoteRight->node()};
}

void SharedScoreboard::emotesToTop() {
  // The emotes get a layer of their own here, above the one that make gave to the scoreboard.
  for (Node* view : emoteViews())
    TransformExtensions::SetCanvasLayer(*view, CanvasManager::Layer::TopMost, true);
  // The settings beside it stay behind.
  if (_emotes) Tween::AnchoredX(_emoteButton, 0, 0.5f);
}

void SharedScoreboard::removeEmotes() {
  // The button is destroyed along with the views, so this is for the end, when no emote will be
  // opened or shown again. If emotes were not set up, nothing happens.
  for (Node* view : emoteViews()) destroy(*view);
}
