/*
 * Runs the hint, submit and shuffle buttons of a match and passes their taps to the actions given
 * to Make. Turn events choose one of three layouts: small hint with submit, large hint without it,
 * or everything moved out. Beside that, the hint button has sparkles and a repeated shake, and
 * shows its price for a moment when a hint is paid. make sets up the unpaid look and the loops,
 * and start then corrects them from the InspirationManager, so the loops must exist before start
 * runs.
 */
#include "match_screen/controls/SharedPlayerUI.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "data/expressions/MLDisplay.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"
#include "match/flow/MatchState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/Turn.h"
#include "presentation/motion/Sparkles.h"
#include "spells/hint/InspirationManager.h"

void SharedPlayerUI::describe(Class<SharedPlayerUI>& c) {
  c.field("_buttonInspire", &SharedPlayerUI::_buttonInspire)
      .field("_sparkleArt", &SharedPlayerUI::_sparkleArt);
  c.field("_priceText", &SharedPlayerUI::_priceText)
      .field("_priceArea", &SharedPlayerUI::_priceArea);
  c.field("_inspireArea", &SharedPlayerUI::_inspireArea)
      .field("_submitArea", &SharedPlayerUI::_submitArea);
  c.field("_shuffleArea", &SharedPlayerUI::_shuffleArea)
      .global("AllowSubmit", &SharedPlayerUI::AllowSubmit);
  c.operation("tapInspire", &SharedPlayerUI::tapInspire)
      .operation("tapShuffle", &SharedPlayerUI::tapShuffle);
  c.operation("tapSubmit", &SharedPlayerUI::tapSubmit);
}

Ref<SharedPlayerUI> SharedPlayerUI::Make(Action tapInspire, Action tapShuffle, Action tapSubmit) {
  auto controls = FactoryHelpers::create<SharedPlayerUI>("shared/sharedPlayerUI");
  controls->make(std::move(tapInspire), std::move(tapShuffle), std::move(tapSubmit));
  return controls;
}

void SharedPlayerUI::make(Action tapInspire, Action tapShuffle, Action tapSubmit) {
  _tapInspire = std::move(tapInspire);
  _tapShuffle = std::move(tapShuffle);
  _tapSubmit = std::move(tapSubmit);
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
  _priceText->need<MLDisplay>().show(SettingHelpers::settingOML(Setting::HintCost));
  // Unpaid is the assumption to begin with; start changes it if a hint has been paid already.
  onBecomeUnpaid();
  startLoops();
  auto match = Context::Get<MatchState>();
  match->onPreTurn.listen(this, [this](Turn& turn) { preTurn(turn); });
  match->onPostGame.listen(this, [this] { onPostGame(); });
  if (match->currentTurn()) preTurn(*match->currentTurn());  // of a rejoined match
}

void SharedPlayerUI::start() {
  // The lower player can be asked for only when the players are ready, so listening to that
  // player's turns waits for it.
  Context::Get<LocalPlayerManager>()->whenReady(this, [this] { onPlayersReady(); });
  auto hint = Context::Get<InspirationManager>();
  hint->onBecamePaid.listen(this, [this] { onBecomePaid(); });
  hint->onBecameUnpaid.listen(this, [this] { onBecomeUnpaid(); });
  // The event for a hint paid earlier will not come again, so the present state is asked for once
  // after listening.
  if (hint->isPaid()) onBecomePaid();
}

void SharedPlayerUI::onPlayersReady() {
  Context::Get<LocalPlayerManager>()->lowerPlayer().onTurnEnded.listen(this,
                                                                       [this] { onTurnEnded(); });
}

void SharedPlayerUI::tapSubmit() {
  // The gate for scripted steps: PlayButton sends its clicks here even while it looks disabled.
  if (AllowSubmit) _tapSubmit();
}

// --- Making room ---

void SharedPlayerUI::preTurn(const Turn& turn) {
  // A turn under local control brings submit back. Otherwise the turn's opponent is the player at
  // this device: if that player has played the last turn, the buttons have no more use and leave;
  // if not, the hint grows while waiting.
  if (turn.player().isLocallyControlled())
    inspireSmall();
  else if (turn.player().opponent().hasPlayedLastTurn())
    inspireOut();
  else
    inspireLarge();
}

void SharedPlayerUI::onPostGame() {
  inspireOut();
  // The half second is the time inspireOut needs, so the area is hidden just when it has gone.
  after(0.5f, [this] { _inspireArea->hide(); });  // or hints that are won now would fly there
  stopLoops();
}

void SharedPlayerUI::inspireSmall() {
  Tween::Scale(_inspireArea, 1, 0.25f);
  Tween::AnchoredY(_inspireArea, 0, 0.25f);
  Tween::Scale(_shuffleArea, 1, 0.25f);
  Tween::AnchoredX(_shuffleArea, 0, 0.25f);
  // Submit grows only after the hint has shrunk for 0.25 seconds, so the two do not overlap on the
  // way.
  Tween::Scale(_submitArea, 1, 0.25f).delay(0.25f);
}

// During the opponent's turn the hint is the one thing to use.
void SharedPlayerUI::inspireLarge() {
  // The reverse order of inspireSmall: submit goes first, and only then do the hint and shuffle
  // areas move into the room it leaves.
  Tween::Scale(_submitArea, 0, 0.25f);
  Tween::Scale(_inspireArea, 2, 0.25f).ease(Ease::OutBack).delay(0.25f);
  Tween::AnchoredY(_inspireArea, 16, 0.25f).delay(0.25f);
  Tween::Scale(_shuffleArea, 0.8f, 0.25f).delay(0.25f);
  Tween::AnchoredX(_shuffleArea, 16, 0.25f).delay(0.25f);
}

// They shrink too: a large button would still peep over the edge of a screen with round corners.
void SharedPlayerUI::inspireOut() {
  for (const Ref<Node>& area : {_inspireArea, _shuffleArea}) {
    Tween::AnchoredY(area, -300, 0.5f).by();
    Tween::Scale(area, 0, 0.5f).ease(Ease::InQuad);
  }
}

// --- The hint button ---

void SharedPlayerUI::startLoops() {
  _sparkles = twinkle(_sparkleArt);
  // Thirty seconds of rest come before each shake, and the sequence repeats until stopLoops ends
  // it.
  _puncher = Sequence().wait(30).append(Tween::Shake(_buttonInspire, 1, 5)).loops(-1);
}

void SharedPlayerUI::stopLoops() {
  // Each tween is taken out of its field before it is stopped, so a second call, from destroyed
  // after the end of the game, finds only empty ones.
  std::exchange(_sparkles, {}).stop();
  std::exchange(_puncher, {}).stop();
}

// After the last word of a match nobody needs a hint any more.
void SharedPlayerUI::onTurnEnded() {
  if (!Context::Get<LocalPlayerManager>()->lowerPlayer().hasPlayedLastTurn()) return;
  _sparkles.stop();
  // Stopping leaves each sparkle at the size it had at that moment, so they are shrunk to nothing
  // by hand.
  for (const Ref<Node>& sparkle : _sparkleArt) sparkle->setScale(0);
}

void SharedPlayerUI::onBecomePaid() {
  // The last animation must not go on: it works on the same price area, and its late step could
  // hide a price that has just been shown again.
  _seq.stop();
  _priceText->show();
  // The price rises to 140, fades, and is hidden half a second later, one second after the payment
  // in all. The shake pauses meanwhile, as it is there to draw attention to an unused hint.
  _seq = Sequence()
             .append(Tween::LocalMoveY(_priceArea, 140, 0.25f))
             .append(Tween::Fade(_priceArea->get<Group>(), 0, 0.25f))
             .wait(0.5f)
             .then(later(this, [this] { _priceText->hide(); }));
  _puncher.pause();
}

void SharedPlayerUI::onBecomeUnpaid() {
  _seq.stop();
  _priceText->hide();
  // Puts back what onBecomePaid has moved and faded, so that the next payment starts from the same
  // place. The shake begins anew with its full wait.
  _priceArea->setPosition({});
  _seq = Tween::Fade(_priceArea->get<Group>(), 1, 0.25f);
  _puncher.restart();
}
