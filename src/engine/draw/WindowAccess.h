#pragma once
#include "engine/draw/Window.h"

struct SDL_Window;

// For sources of the engine that talk to SDL themselves: input, text entry, clipboard.
struct WindowAccess {
  static SDL_Window* Sdl(Window& window);
};
