/*
 * Plays the reward for a word as a chain of animations, each step starting the next from its own
 * end: payout, bare points, length bonuses, first-play stars if there are any, and the flight of
 * the icon to the club's score strip. The numbers come from the server's reply through told(),
 * which gives 0 for a missing field. Meanwhile the board is dimmed and toasts are frozen; done()
 * ends that and gives input back, so each path through the chain has to arrive there. A scene
 * reload is handled apart.
 */
#include "club_board/words/SharedClubSubmitReward.h"

#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardManager.h"
#include "club_board/panel/ClubSlidingPanel.h"
#include "club_board/panel/SharedPanelClub.h"
#include "club_board/views/SharedClubBoardBackground.h"
#include "club_board/words/SharedClubWordToast.h"
#include "club_board/words/SharedLengthBonus.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CanvasManager.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/RandomHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/MLDisplay.h"
#include "data/expressions/OstrandML.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/motion/Jolt.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/transport/ServerRequest.h"
#include "social/notices/P2PListener.h"

static constexpr int firstPlayBursts = 5;  // the factor of that bonus

static Ref<ClubSlidingPanel> scoreStrip() {  // also when the player has gone on to another panel
  auto panel = MainUserInterface::Navigator()->clubPanel();
  return panel ? panel->slidingPanel() : nullptr;
}

void SharedClubSubmitReward::describe(Class<SharedClubSubmitReward>& c) {
  using R = SharedClubSubmitReward;
  c.field("_content", &R::_content)
      .field("_popupArea", &R::_popupArea)
      .field("_popupIcon", &R::_popupIcon);
  c.field("_pointsArea", &R::_pointsArea)
      .field("_pointsIcon", &R::_pointsIcon)
      .field("_popupText", &R::_popupText);
  c.field("_mlArea", &R::_mlArea).field("_mlDisplay", &R::_mlDisplay);
}

Ref<SharedClubSubmitReward> SharedClubSubmitReward::Make(const ServerRequest& request,
                                                         Vector position, Held<OstrandML> payout,
                                                         Action pause, Action callback) {
  auto reward = FactoryHelpers::create<SharedClubSubmitReward>("shared/sharedClubSubmitReward");
  // The members must be filled before make(), which reads _reply through told().
  reward->_reply = request.parsed();
  reward->_pause = std::move(pause);
  reward->_callback = std::move(callback);
  reward->make(position, std::move(payout));
  return reward;
}

void SharedClubSubmitReward::make(Vector position, Held<OstrandML> payout) {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
  belongToBoard();
  for (const auto& area : {_popupArea, _mlArea, _pointsArea}) area->setScale(0);
  _mlDisplay->show(std::move(payout));
  _mlArea->setAnchored(_pointsArea->anchored());
  _popupText->setValue(told("pointsOrigional"));
  _content->setAnchored(position);

  P2PListener::FreezeToasts(true);
  Context::Get<ClubBoardManager>()->pausePostBoardAnims(true);
  auto background = ClubBoardManager::Board()->clubBoardBackground;
  background->dim(true);
  // A reload cuts the chain before done(), so the dimming and the frozen toasts are undone here.
  // The lambda holds the background itself and needs nothing of this object.
  Game::OnBeforeSceneReload->listen(this, [background] {
    background->dim(false);
    P2PListener::FreezeToasts(false);
  });
  showPayout();
}

// On other panels nothing of it is seen but what flies to the purse.
void SharedClubSubmitReward::belongToBoard() {
  auto navigator = MainUserInterface::Navigator();
  _presence = node().add<Group>();
  // Only the look depends on the panel: the chain runs on unseen, and flyToTotal() skips the
  // flight when alpha is 0.
  _presence->alpha = navigator->currentPanelIndex() == SharedMainNavigator::Club ? 1 : 0;
  navigator->onLeaveClub.listen(this, [this] { _presence->alpha = 0; });
  navigator->onOpenClub.listen(this, [this] { _presence->alpha = 1; });
}

void SharedClubSubmitReward::showPayout() {
  Sequence steps;
  TweenHelpers::AppendSound(steps, "sfxClubWordPlay");
  steps.append(Tween::Scale(_mlArea, 1, 0.5f))
      .join(Tween::AnchoredY(_mlArea, 128, 1).by().ease(Ease::OutCirc));
  TweenHelpers::AppendSound(steps, "sfxCoinAllocation");
  steps.then(later(this, [this] { _mlDisplay->aToB(later(this, [this] { showPoints(); })); }));
}

void SharedClubSubmitReward::showPoints() {
  // Replies are let through here and not in done(), so the counters need not wait for the show of
  // points.
  _pause();
  Sequence steps;
  TweenHelpers::AppendSound(steps.append(Tween::Scale(_mlArea, 0, 0.25f)), "sfxClubWordPlay");
  steps.append(Tween::Scale(_pointsArea, 1, 0.5f))
      .join(Tween::AnchoredY(_content, 128, 1).by().ease(Ease::OutCirc));
  steps.then(later(this, [this] { nextLengthBonus(); }));
}

void SharedClubSubmitReward::nextLengthBonus() {
  // Runs once per bonus, called again through the callback given to SharedLengthBonus. With
  // lengthBonus 2, 20 original points and a factor of 1.5, the text shows 20, then 30; the third
  // call passes this branch and shows pointsMulti, the server's own figure, say 45.
  if (float(_bonusIndex) < told("lengthBonus")) {
    _tempPoints = _bonusIndex
                      ? _tempPoints * SettingHelpers::settingFloat(Setting::ClubLengthBonusFactor)
                      : told("pointsOrigional");
    _popupText->setValue(_tempPoints);
    SharedLengthBonus::Make(++_bonusIndex, _pointsArea->worldPosition(), _pointsIcon,
                            later(this, [this] { nextLengthBonus(); }))
        ->node()
        .setParent(&node(), Keep::World);
    return;
  }
  _popupText->setValue(told("pointsMulti"));
  // The mere presence of the key decides, whatever its value.
  if (_reply.has("firstPlay"))
    firstPlayBonus();
  else
    slidePanelOut();
}

// The points are counted once more with each star that lands.
void SharedClubSubmitReward::firstPlayBonus() {
  // Counted from 0 again: with pointsMulti 45 the five stars bring it to 45, 90, 135, 180 and 225.
  _tempPoints = 0;
  SoundPlayer::PlaySound("sfxFiveLetterBonus");
  // Goes to the last star alone, so that the popup closes and the chain moves on just once.
  const Action closePopup = later(this, [this] {
    Tween::Scale(_popupArea, 0, 0.5f).then(later(this, [this] { slidePanelOut(); }));
  });
  Sequence().append(Tween::Scale(_popupArea, 1, 0.5f)).wait(0.5f).then(later(this, [=, this] {
    for (int i = 0; i < firstPlayBursts; ++i)
      burst(i, i == firstPlayBursts - 1 ? closePopup : Action());
  }));
}

void SharedClubSubmitReward::burst(int index, Action then) {
  Ref<Node> star = ABAnimation::SpriteMaker("sprites/icons/club_points_icon");
  star->setParent(&node(), Keep::World);
  const Vector from = _popupIcon->worldPosition();
  star->setWorldPosition(from);
  star->setScale(0);
  auto landed = [this, star] {
    _tempPoints += told("pointsMulti");
    _popupText->setValue(_tempPoints);
    Jolt::Give(*_pointsIcon, 1);
    destroy(star);
  };
  Sequence steps;
  // Each star starts 0.5 after the one before, so the fifth waits 2, and it stays at scale 0 until
  // then.
  steps.wait(float(index) * 0.5f).call(later(star.get(), [star] { star->setScale(1); }));
  TweenHelpers::AppendSound(steps, "sfxFirstClubWordBonus");
  // The stars fan out as they fall: the first ends at 2.5 below the icon's x, the last at 0.5
  // below it.
  steps.append(Tween::MoveX(star, from.x + float(index) * 0.5f - 2.5f, 0.75f).ease(Ease::InCirc))
      .join(Tween::MoveY(star, from.y - 1.75f, 0.75f).ease(Ease::OutCirc))
      .join(Tween::Turn(star, {0, 0, float(RandomHelpers::Random(-20, 20))}, 1.5f))
      .join(Tween::Scale(star, 1.25f, 0.75f).ease(Ease::OutCirc))
      .wait(0.375f)
      .append(Tween::Move(star, _pointsIcon->worldPosition(), 0.375f).ease(Ease::InCirc))
      .join(Tween::Scale(star, 1.5f, 0.375f))
      .call(later(this, landed));
  TweenHelpers::AppendSound(steps, "sfxgiftboxThudNoise").wait(1);
  if (then) steps.then(std::move(then));
}

void SharedClubSubmitReward::slidePanelOut() {
  if (auto strip = scoreStrip()) strip->slideOut();
  // flyToTotal() looks the strip up again, as it may have gone during the wait.
  after(1, [this] { flyToTotal(); });
}

void SharedClubSubmitReward::flyToTotal() {
  auto strip = scoreStrip();
  // Without a strip there is nowhere to fly, yet done() must run to give the board its input back.
  if (!strip) return done();
  // Shared by both ways below: after the flight, or at once if the club panel is out of sight.
  // Either way the strip gets the new score before done().
  auto arrived = later(this, [this, strip] {
    SoundPlayer::PlaySound("sfxTournyPointAllocation");
    destroy(_pointsIcon);
    strip->shakeIcon();
    strip->updateDisplay(_reply["rank"]["score"].toInt().value_or(-1), -1);
    done();
  });
  if (_presence->alpha <= 0) return arrived();
  // Earlier motion of the icon must end first, or it would pull against the tweens that follow.
  Tween::Stop(_pointsIcon);
  TransformExtensions::SetCanvasLayer(*_pointsIcon, CanvasManager::Layer::TopMost, true);
  SoundPlayer::PlaySound("sfxClubPointMiddle");
  Tween::Scale(_pointsIcon, 0.4f, 0.75f);
  // 1080 degrees make three full turns.
  Tween::Turn(_pointsIcon, {0, 0, 1080}, 0.75f, Spin::Full);
  ABAnimation::Anim_ArcDown(Sequence(), _pointsIcon, strip->pointsIcon(), 0.75f).then(arrived);
}

void SharedClubSubmitReward::done() {
  // The lines below still read _reply and _callback, so they count on the object living until this
  // call ends.
  destroy(node());
  ClubBoardManager::Board()->clubBoardBackground->dim(false);
  Context::Get<ClubBoardManager>()->setInputActive(true);
  Context::Get<ClubBoardManager>()->pausePostBoardAnims(false);
  if (_callback) _callback();
  // With the player's own id the toast offers nothing to like.
  SharedClubWordToast::Make(
      Game::Me->id(), int(std::lrint(told("points"))),
      localized(Localization::CLUB_PLAYED_TOAST, {Game::Me->name(), _reply["word"]}));
  auto letOthersSpeak = [] {
    // Else it is the next word's turn.
    if (!Scene::First<SharedClubSubmitReward>()) P2PListener::FreezeToasts(false);
  };
  // The timer belongs to Game because this node is destroyed by then, and the lambda captures
  // nothing of this object.
  Game::DelayedCallback(letOthersSpeak, 5);
}
