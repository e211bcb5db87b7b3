#pragma once
#include "base/Clock.h"
#include "engine/scene/App.h"

inline void frame() {
  Clock::App().advance(1.0f / 60);
  App::Frame();
}
