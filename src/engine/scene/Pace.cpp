/*
 * Keeps one shared deadline that Stir only ever moves later, and Step compares the clock with it.
 */
#include "engine/scene/Pace.h"

#include <algorithm>

#include "base/Clock.h"
#include "engine/scene/App.h"

static Global<double> stirredUntil{0.0};

void Pace::Stir(float seconds) {
  stirredUntil = std::max(stirredUntil.get(), Clock::App().now + seconds);
}

void Pace::Step() { App::FrameRate = Clock::App().now < stirredUntil ? 60 : 30; }
