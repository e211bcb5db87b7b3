#include "economy/rewards/ModalItemsReceived.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CameraFinder.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SceneHelpers.h"
#include "economy/rewards/ChickletMLToken.h"
#include "economy/rewards/ObserverPause.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Group.h"
#include "engine/ui/Layout.h"
#include "presentation/counters/Uncollected.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/transport/ServerRequest.h"
#include "social/people/Refusal.h"

void ModalItemsReceived::describe(Class<ModalItemsReceived>& c) {
  using Me = ModalItemsReceived;
  c.field("_mlDisplay", &Me::_mlDisplay);
  c.field("_gift", &Me::_gift).field("_lid", &Me::_lid).field("_impact", &Me::_impact);
  c.operation("tapSkip", &Me::tapSkip).operation("tapClaim", &Me::tapClaim);
  c.states<StateSkippable, StateSkipping, StateDone>();
}

Ref<ModalItemsReceived> ModalItemsReceived::Make(Held<OstrandML> payout, Action callback) {
  auto dialog = openDialog<ModalItemsReceived>("modal/modalItemsReceived");
  dialog->make(std::move(payout), std::move(callback));
  return dialog;
}

void ModalItemsReceived::Deliver(const ServerRequest& reply, const Held<OstrandML>& payout,
                                 Action closed) {
  auto show = [payout, closed = std::move(closed)] {
    auto dialog = Make(payout);
    if (closed) dialog->onClose.listen(nullptr, closed);
  };
  showOutcome(reply, show, payout);
}

void ModalItemsReceived::make(Held<OstrandML> payout, Action callback) {
  _payout = std::move(payout);
  _callback = std::move(callback);
  // A pack in the gift is opened when it has been claimed.
  onClose.listen(nullptr, pauseObservers());
  // From when the rows have it, which may be held back for a while.
  ServerRequest::AfterProcessing(later(this, [this] {
    if (!closing()) _uncollected = std::make_shared<Uncollected>(_payout);
  }));
  // Not in the template: without a parent it would fit itself to the screen.
  auto& canvas = node().add<Canvas>();
  canvas.kind = Canvas::Kind::Camera;
  canvas.camera = CameraFinder::Overlay();
  layOut();
  _mlDisplay->show(_payout);
  _tokens = _mlDisplay->chicklets();

  Sequence steps;
  open(steps);
  for (const Ref<Node>& item : _tokens) {
    Group& group = item->getOrAdd<Group>();
    group.alpha = 0;
    group.touchable = false;
    steps.call(later(this, [this, item] { reveal(item); })).wait(1);
  }
  _seq = steps.then(later(this, [this] {
    toState<StateDone>();
    SceneHelpers::IgnoreTouches(node());
  }));
  toState<StateSkippable>();
}

void ModalItemsReceived::destroyed() {
  _seq.stop();
  MonoModal::destroyed();
}

static float scaleFor(size_t count) {
  if (count <= 1) return 2;
  if (count <= 4) return 1.5f;
  return count <= 6 ? 1.12f : 1;  // in two rows or in three
}

// The fewer the items, the larger.
void ModalItemsReceived::layOut() {
  const size_t count = _payout->tokens().size();
  Node& display = _mlDisplay->node();
  if (count <= 4) display.need<Grid>().setColumns(count <= 1 ? 1 : 2);
  display.setScale(display.scale() * scaleFor(count));
}

static Action revealSound(const char* name) {
  return [name] { SoundPlayer::PlaySound(name); };
}

// The gift drops in, shakes three times, each harder than before, and loses its lid.
void ModalItemsReceived::open(Sequence& steps) {
  steps.append(Tween::LocalMove(_gift, {}, 1).ease(Ease::Linear))
      .call(revealSound("sfxGiftboxThudNoise"));
  steps.call(later(this, [this] {
    _impact->show();
    for (Particles* dust : _impact->allBelow<Particles>()) dust->play();
  }));
  auto wiggle = [&](const Ref<Node>& part, float strength, float swings) {
    steps.append(Tween::Shake(part, 0.25f, strength, swings))
        .call(revealSound("sfxGiftboxWiggle"))
        .wait(0.5f);
  };
  wiggle(_gift, 1, 20);
  wiggle(_lid, 2, 30);
  wiggle(_lid, 3, 40);
  steps.call(revealSound("sfxgiftBoxOpen"))
      .append(Tween::LocalMoveY(_lid, 300, 1))
      .join(Tween::LocalMoveX(_lid, 40, 1));
  steps.join(Tween::Turn(_lid, {0, 0, 360}, 1, Spin::Add));
}

// A spark flies out of the gift to the item's place and becomes the item.
void ModalItemsReceived::reveal(Ref<Node> item) {
  Ref<Node> blib = FactoryHelpers::create("3D/giftBlib");
  blib->setParent(&node());
  blib->setWorldPosition(_gift->worldPosition());
  Sequence flight = ABAnimation::Anim_ArcUp(Sequence(), blib, item->worldPosition(), 0.25f);
  flight.call(later(this, [item] {
    item->need<Group>().touchable = true;
    Tween::Fade(item->get<Group>(), 1, 0.25f);
    SoundPlayer::PlaySound("sfxItemRecievedSlam");
  }));
  // Shakes that overlap would each end on the place where the other one had the items.
  flight.call(later(this, [this] {
    _shake.finish();
    _shake = Tween::Shake(_mlDisplay->node().parent(), 0.5f, 20, 30);
  }));
  flight.append(Tween::Scale(blib, 0, 0.5f)).then([blib] { destroy(blib); });
}

void ModalItemsReceived::tapSkip() {
  if (state<StateSkippable>()) toState<StateSkipping>();
}

// Puzzle pieces have a scene of their own; everything else flies to its counter.
void ModalItemsReceived::tapClaim() {
  if (!state<StateDone>() || closing()) return;
  Sequence flights;
  for (ChickletMLToken* token : _mlDisplay->node().allBelow<ChickletMLToken>()) {
    if (token->isPuzzlePiece())
      token->doAtoB();
    else
      aToBToken(flights, CameraFinder::UI(), CameraFinder::Overlay(), *token);
  }
  // Nothing opens by itself under what still flies.
  const Action landed = [reward = _uncollected, callback = _callback, goOn = pauseObservers()] {
    if (reward) reward->collect();
    if (callback) callback();
    goOn();
  };
  if (flights.duration() > 0)
    flights.call(landed);
  else
    landed();
  close();
}

void ModalItemsReceived::aToBToken(Sequence& s, Ref<Camera> ui, Ref<Camera> overlay,
                                   const ChickletMLToken& token) const {
  const bool alone = _payout->tokens().size() == 1;
  const int copies = std::min(alone ? 10 : 7, token.amount());
  const Vector from =
      SceneHelpers::PositionCameraRelative(token.aToBFrom()->centre(), *overlay, *ui);
  // The counters rise from the first landing on.
  auto landed = [sound = token.aToBSfx(), reward = _uncollected](Ref<Node> art) {
    if (reward) reward->collect();
    if (!sound.empty()) SoundPlayer::PlaySound(sound);
    destroy(art);
  };
  if (token.model().empty()) {
    ABAnimation::Burst_Sprite(s, alone ? ABAnimation::Anim_PopFly : ABAnimation::Anim_ArcUp,
                              token.sprite(), from, token.aToBReceiver(), copies, alone ? 2 : 1.5f,
                              0.1f, landed);
  } else {
    ABAnimation::Burst_Model(
        s, alone ? ABAnimation::Anim_PopFly3D : ABAnimation::Anim_PopFly3D_Mild, token.model(),
        {from, ui, overlay}, {token.aToBReceiver(), ui, overlay}, copies, 2, 0.1f, landed);
  }
}
