#pragma once
#include <functional>

#include "base/Currency.h"
#include "economy/puzzles/RunningPuzzle.h"
#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

class ChickletPuzzlePieceExtra;
class Group;
class MonoTray;
class SharedPuzzle;
class SharedPuzzlePiece;

// Turns the player's tokens into pieces, one by one: each flies into the picture, or to the extras.
class SharedPuzzleExchange : public Component {
  DESCRIBED(SharedPuzzleExchange, Component)
 public:
  static constexpr int PuzzlePieceCurrencyId = Currency::PuzzlePieces;

  // Both only call back while no puzzle runs, the second also for a piece of another one.
  static void Make(std::function<void()> callback);
  static void MakeAnimationOnly(std::function<void()> callback, int collectionType, int index,
                                int eventId);
  void tapSkip();

 private:
  static Ref<SharedPuzzleExchange> Open(const RunningPuzzle& puzzle,
                                        std::function<void()> callback);
  void makeSwap();
  void popIn(int index);
  void positionPiece();
  ChickletPuzzlePieceExtra& extraItem(int index) const;
  void sendToExtra(int index);
  Sequence flightTo(const Node& target, float degrees) const;
  void doneGainingPiece();
  void slideOut();

  Ref<Group> _dim;
  Ref<Node> _panel, _headingText, _skipButton;
  Ref<SharedPuzzle> _picture;
  Ref<MonoTray> _extraPieceGrid;
  Ref<SharedPuzzlePiece> _piece;
  RunningPuzzle _puzzle;
  std::function<void()> _callback;
  int _shownOnly = -1;  // the piece that has come already
  float _duration = 2;
  bool _skipped = false;
};
