#include "club_board/touch/MainTouchManager.h"

#include "engine/names/Class.h"

void MainTouchManager::describe(Class<MainTouchManager>& c) { c.global("Locked", &MainTouchManager::Locked); }

void MainTouchManager::frame() {
  BaseTouchManager::frame();
  if (!Locked) _swipe.step(currentTouch());
}
