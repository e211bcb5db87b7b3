/*
 * Fits the main camera to the board, gradually at first and at once after later changes of shape.
 * start() waits for the views, since there is no board to measure before. From then on frame()
 * compares the screen's aspect with the one last fitted, and does nothing while they agree.
 */
#include "match_screen/assembly/CameraPositionManager.h"

#include <algorithm>

#include "base/Clock.h"
#include "core/canvas/CameraFinder.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/scene/Pace.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/assembly/SharedBackground.h"
#include "match_screen/board/SharedGameBoard.h"

void CameraPositionManager::describe(Class<CameraPositionManager>&) {}

void CameraPositionManager::start() {
  _restingSize = CameraFinder::Main()->size;
  Context::Get<HumanInterfaceManager>()->onVisualsCreated.listen(this, [this] {
    _gb = Context::Get<HumanInterfaceManager>()->board();
    frame();
  });
}

void CameraPositionManager::frame() {
  constexpr float speed = 1.2f;        // of the camera's size, a second, as a match opens
  constexpr float usedWidth = 0.998f;  // share of the screen that the board may take
  if (!_gb) return;
  Camera& camera = *CameraFinder::Main();
  const float aspect = camera.aspect();
  if (aspect == _fittedAspect) return;

  // The size is half the height of the view, and times the aspect half its width: a left edge at
  // -5 and an aspect of 0.5 need 5 / 0.998 / 0.5, about 10.02.
  _fittingSize = std::max(_restingSize, -_gb->topLeft()->position().x / usedWidth / aspect);
  _gb->node().above<SharedBackground>()->cover({_fittingSize * aspect, _fittingSize});
  const bool opening = _fittedAspect == 0;
  if (opening) Pace::Stir();
  const float step = speed * Clock::App().frame;
  camera.size = opening ? std::min(camera.size + step, _fittingSize) : _fittingSize;
  // Until the size is reached _fittedAspect stays 0, which makes the next frame go on with the
  // opening.
  if (camera.size == _fittingSize) _fittedAspect = aspect;
}
