/*
 * Plays the scene in which puzzle pieces appear and fly to their places. Open builds it, and once
 * the heading has grown, makeSwap starts a round: the server turns one token into a piece, popIn
 * shows it large, and positionPiece or sendToExtra takes it to the picture or to the spares.
 * doneGainingPiece then starts the next round or ends with slideOut, which runs the callback. With
 * _shownOnly set, the scene shows one piece that is already held and asks the server for nothing.
 */
#include "economy/puzzles/SharedPuzzleExchange.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "economy/puzzles/ChickletPuzzlePieceExtra.h"
#include "economy/puzzles/RunningPuzzle.h"
#include "economy/puzzles/SharedPuzzle.h"
#include "economy/puzzles/SharedPuzzlePiece.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/ServerBase.h"

using Exchange = SharedPuzzleExchange;

static constexpr float flyingPicture = 600;

static int tokensHeld() { return Game::Me->amountOf(Exchange::PuzzlePieceCurrencyId); }

void Exchange::describe(Class<Exchange>& c) {
  c.field("dim", &Exchange::_dim)
      .field("panel", &Exchange::_panel)
      .field("headingText", &Exchange::_headingText);
  c.field("puzzle", &Exchange::_picture).field("extraPieceGrid", &Exchange::_extraPieceGrid);
  c.field("skipButton", &Exchange::_skipButton).operation("tapSkip", &Exchange::tapSkip);
}

void Exchange::Make(std::function<void()> callback) {
  auto puzzle = RunningPuzzle::Now();
  if (!puzzle) return nextFrame(std::move(callback));
  // One token makes one round, so there is something to skip only from two tokens on.
  Open(*puzzle, std::move(callback))->_skipButton->show(tokensHeld() > 1);
}

void Exchange::MakeAnimationOnly(std::function<void()> callback, int collectionType, int index,
                                 int eventId) {
  auto puzzle = RunningPuzzle::Now();
  if (!puzzle || puzzle->id() != collectionType || puzzle->eventKey() != eventId)
    return nextFrame(std::move(callback));
  Ref<Exchange> scene = Open(*puzzle, std::move(callback));
  // This is still in time, since makeSwap reads it only when the heading's tween of one second is
  // over.
  scene->_shownOnly = index;
  // The player's rows already hold this piece, so the view must hide it until it lands: an only
  // copy in the picture, a further one among the spares.
  if (puzzle->copies(index) < 2)
    scene->_picture->withhold(index);
  else
    scene->extraItem(index).withholdOne();
}

Ref<Exchange> Exchange::Open(const RunningPuzzle& puzzle, std::function<void()> callback) {
  auto scene = FactoryHelpers::create<Exchange>("shared/sharedPuzzleExchange");
  TransformExtensions::SetCanvasLayer(scene->node(), CanvasManager::Layer::TopMost);
  scene->_puzzle = puzzle;
  scene->_callback = std::move(callback);
  scene->_extraPieceGrid->fillWith(puzzle.extras());
  Tween::Fade(scene->_dim, 0, 0.5f).from();
  scene->_headingText->setScale(0);
  Tween::Scale(scene->_headingText, 1, 1).ease(Ease::OutBack).then([scene] { scene->makeSwap(); });
  return scene;
}

void Exchange::tapSkip() {
  // Pop-in and flights work out their length from _duration when they are built. What already runs
  // keeps its pace, and later steps take a fifth of the time: a flight 0.13 seconds instead of
  // 0.66.
  _duration = 0.4f;
  _skipped = true;
  _skipButton->hide();
}

void Exchange::makeSwap() {
  if (_shownOnly >= 0) return popIn(_shownOnly);
  auto converted = later(this, [this](const Held<ServerRequest>& reply) {
    if (reply->code() == 1)
      popIn(reply->field("itemIndex").toInt().value_or(0));
    else
      slideOut();
  });
  // One token per request; the next request waits until this piece has landed.
  ServerBase::CollectionConvert(1, converted);
}

// The new piece appears large in the middle, before it goes to its place.
void Exchange::popIn(int index) {
  SoundPlayer::PlaySound("sfxPuzzlePieceSlam");
  _piece = SharedPuzzlePiece::Make(_puzzle.id(), index, *_panel, flyingPicture);
  _piece->node().setScale(0.01f);
  _piece->turnOnParticle();
  Sequence arrival;
  arrival.append(Tween::Scale(_piece->node(), 1.2f, _duration * 0.33f).ease(Ease::OutBack));
  if (!_skipped) arrival.join(Tween::Spiral(_piece->node(), 0.2f, 30).ease(Ease::Linear));
  arrival.then(later(this, [this, index] {
    _piece->detachParticle();
    if (_puzzle.copies(index) < 2)
      positionPiece();
    else
      sendToExtra(index);
  }));
}

// Both ways at a pace of their own, which bends the flight.
Sequence Exchange::flightTo(const Node& target, float degrees) const {
  const float seconds = _duration * 0.33f;
  const Ref<Node> piece = _piece->node();
  return Sequence()
      .append(Tween::MoveX(piece, target.centre().x, seconds).ease(Ease::InOutBack))
      .join(Tween::MoveY(piece, target.centre().y, seconds).ease(Ease::InOutCubic))
      .join(Tween::Turn(piece, {0, 0, degrees}, seconds).ease(Ease::InOutCubic));
}

// Into the picture, which shakes when the piece snaps in.
void Exchange::positionPiece() {
  const float seconds = _duration * 0.33f;
  // The piece's rectangle is that of the whole picture, with the pivot inside the piece. Moving
  // the pivot to the middle on the way to the picture's centre brings the middles of both
  // together, so the piece ends over its own place. Piece 0 goes from about (0.17, 0.83) to (0.5,
  // 0.5).
  flightTo(_picture->node(), 5)
      .join(Tween::Pivot(_piece->node(), {0.5f, 0.5f}, seconds))
      .call(later(this,
                  [this] {
                    destroy(_piece->node());
                    // Nothing is withheld any more, so the picture shows the piece in the same
                    // step that removes the flying one.
                    _picture->withhold(-1);
                  }))
      .append(Tween::Shake(_picture->node(), seconds, Vector{10, 10, 0}, 20))
      .then(later(this, [this] { doneGainingPiece(); }));
}

// The first spare copy makes room for itself.
ChickletPuzzlePieceExtra& Exchange::extraItem(int index) const {
  for (auto* item : _extraPieceGrid->node().allBelow<ChickletPuzzlePieceExtra>())
    if (item->index() == index) return *item;
  auto data = std::make_shared<TieInDataSource>(_puzzle.row(index));
  return _extraPieceGrid->addDefaultChicklet(data)->need<ChickletPuzzlePieceExtra>();
}

void Exchange::sendToExtra(int index) {
  const Ref<ChickletPuzzlePieceExtra> target = extraItem(index);
  target->withholdOne();
  nextFrame(later(this, [this, target] {  // it has its place by then
    // The scale drops from 1.2 to 0.43 only after the flight, which takes the piece's rectangle
    // from 720 to 258 across.
    flightTo(target->node(), 45)
        .append(Tween::Scale(_piece->node(), 0.43f, _duration * 0.2f).ease(Ease::InBack))
        .then(later(this, [this, target] {
          target->showPeice();
          target->updateCounter();
          destroy(_piece->node());
          doneGainingPiece();
        }));
  }));
}

void Exchange::doneGainingPiece() {
  // A scene for one piece ends here even when tokens are left, since it must not convert them.
  if (_shownOnly >= 0 || tokensHeld() <= 0)
    slideOut();
  else
    makeSwap();
}

// This is also the way out when the server refuses a swap.
void Exchange::slideOut() {
  _skipButton->hide();
  Tween::Fade(_dim, 0, 1);
  Tween::AnchoredY(_panel, -2400, 1).ease(Ease::InCubic).then(later(this, [this] {
    destroy(node());
    if (_callback) _callback();
  }));
}
