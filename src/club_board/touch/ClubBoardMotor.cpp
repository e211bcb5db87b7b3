/*
 * Moves and scales the grid of the club board under the player's fingers. Dragging, gliding and
 * sliding to a place go through setPosition, which keeps the board from leaving the view. pan
 * counts from the position stored by lockMovement, so whatever moves the grid by other means has
 * to store the new one afterwards. frame lets the board glide on with the speed of the last drag.
 */
#include "club_board/touch/ClubBoardMotor.h"

#include <algorithm>
#include <utility>

#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardCell.h"
#include "club_board/touch/MainTouchManager.h"
#include "club_board/views/SharedClubBoard.h"
#include "club_board/views/SharedClubBoardCell.h"
#include "core/canvas/CameraFinder.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/system/Device.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Collider.h"

void ClubBoardMotor::describe(Class<ClubBoardMotor>&) {}

Node& ClubBoardMotor::grid() const { return node().need<ClubBoard>().sharedClubBoard->node(); }

void ClubBoardMotor::lockMovement() { _startPos = grid().position(); }

// The movement is the whole way since lockMovement, not the way since the last call.
void ClubBoardMotor::pan(Vector movement) {
  const Vector before = grid().position();
  setPosition(_startPos + movement);
  // Measured from what the grid really did, so a drag held up at the edge leaves no speed to glide
  // with.
  _velocity = grid().position() - before;
  _controlled = true;
}

// Goes no farther in a direction once the last column or row has come so far into the view, in
// parts of the screen.
void ClubBoardMotor::setPosition(Vector target) {
  constexpr float longestStep = 3;
  const ClubBoard& board = node().need<ClubBoard>();
  const ClubBoardCell *first = board.getCell(0, 0),
                      *last = board.getCell(board.cols - 1, board.rows - 1);
  if (!first || !last) return;
  const Vector low =
      CameraFinder::Main()->worldToViewport(first->sharedCell->node().worldPosition());
  const Vector high =
      CameraFinder::Main()->worldToViewport(last->sharedCell->node().worldPosition());

  Vector step = target - grid().position();
  // A target 10 away is approached by 3 in this call; the rest needs further calls.
  if (step.length() > longestStep) step = step.normalised() * longestStep;
  // Moving right stops once the first column is past 0.2 of the width, moving left once the last
  // is short of 0.8. The axes are tested apart, so a board stopped sideways can still move up or
  // down.
  if (step.x > 0 ? low.x > 0.2f : high.x < 0.8f) step.x = 0;
  if (step.y > 0 ? low.y > 0.5f : high.y < 0.8f) step.y = 0;
  grid().setPosition(grid().position() + step);
}

void ClubBoardMotor::frame() {
  // A pan since the last frame has already moved the grid, so gliding begins with the first frame
  // without one.
  if (std::exchange(_controlled, false) || _velocity == Vector()) return;
  _velocity *= SettingHelpers::settingFloat(Setting::ClubBoardGlide);
  setPosition(grid().position() + _velocity);
  lockMovement();
}

// The cell under the fingers stays where it is.
void ClubBoardMotor::zoom(float zoomSpeed) {
  constexpr float perWheelStep = 0.025f;  // a notch is four of them
  const bool pinched = Device::IsHandheld();
  zoomSpeed *= pinched ? SettingHelpers::settingFloat(Setting::ClubBoardZoom) : perWheelStep;
  for (const Physics::Meeting& hit : Context::Get<MainTouchManager>()->raycastAllZoom()) {
    if (!hit.node->get<SharedClubBoardCell>()) continue;
    const Vector before = hit.node->worldPosition();
    grid().setScale(std::clamp(grid().scale().x + zoomSpeed, 0.3f, 2.0f));
    // Scaling shifts the cell, and moving the grid by the opposite amount brings it back. A cell
    // that went from 4 to 5 moves the grid by -1.
    grid().move(before - hit.node->worldPosition());
    return lockMovement();
  }
}

void ClubBoardMotor::slideToPosition(Vector pos, Action callback) {
  const Vector middle{0, 2};  // of what the panel leaves free
  _velocity = {};
  // pos is in the grid's own measure, hence the scale. At scale 0.5 the place (4, 1) sends the
  // grid to (-2, 1.5), which puts that place at (0, 2). The limits of setPosition still hold, so a
  // place near the edge may stop short of the middle.
  Tween::Number(grid().position(), middle - pos * grid().scale().x, 0.5f,
                [this](Vector at) { setPosition(at); })
      .on(this)
      .then([this, callback] {
        if (callback) callback();
        lockMovement();
      });
}
