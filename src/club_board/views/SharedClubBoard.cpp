/*
 * Moves the node that carries the grid between its poses: full size for play, small and swaying
 * after the board is done, and shrunk away at the end. The two states do nothing themselves; they
 * mark whether the board is in play or on show.
 */
#include "club_board/views/SharedClubBoard.h"

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"

class SharedClubBoard::StateAnimation : public MonoState {};
class SharedClubBoard::StatePlay : public MonoState {};

void SharedClubBoard::describe(Class<SharedClubBoard>& c) { c.states<StateAnimation, StatePlay>(); }

Ref<SharedClubBoard> SharedClubBoard::Make() {
  return FactoryHelpers::create<SharedClubBoard>("shared/sharedClubBoard");
}

static Sequence poseGrid(Node& grid, float scale, Vector place, Vector angles,
                         float turning = 0.5f) {
  // Also ends the endless sway of toPostBoard(), which would otherwise fight the new pose.
  Tween::Stop(&grid);
  return Sequence()
      .append(Tween::Scale(grid, scale, 0.5f))
      .join(Tween::LocalMove(grid, place, 0.5f))
      .join(Tween::Turn(grid, angles, turning));
}

void SharedClubBoard::fullScreenBoard() {
  toState<StatePlay>();
  poseGrid(node(), 1, {}, {});
}

void SharedClubBoard::toPostBoard() {
  auto tilted = toState<StateAnimation>();
  poseGrid(node(), 0.25f, {0, 3.25f, -2}, {12, -25, 0}, 1.5f).then(later(tilted.get(), [this] {
    Tween::Turn(node(), {12, 25, 0}, 4).ease(Ease::InOutQuad).loops(-1, Loop::Yoyo);
  }));
}

void SharedClubBoard::afterPostBoard(Action callback) {
  poseGrid(node(), 0.001f, {}, {}).then(std::move(callback));
}

void SharedClubBoard::slideToPosition(Vector position, Action callback) {
  Tween::LocalMoveX(node(), -position.x, 0.5f);
  // The point {3, 5} moves the grid to {-3, -3}, which at scale 1 brings it to {0, 2}. Both tweens
  // last equally long, so one callback is enough.
  Tween::LocalMoveY(node(), 2 - position.y, 0.5f).then(std::move(callback));
}
