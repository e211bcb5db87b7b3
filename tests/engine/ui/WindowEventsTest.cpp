/*
 * Pushes mouse, key and text events into SDL's queue and checks what a toggle, a text field and
 * the listeners for Enter make of them. Nothing pushed has an effect until the frame lambda lets
 * WindowEvents::Take empty the queue and then moves the stage on. The order of the steps matters:
 * the field must be touched before it can be typed into, and Return reaches OnEnter only after
 * Escape has ended the typing.
 */
#include "engine/ui/WindowEvents.h"

#include <SDL.h>

#include "engine/draw/Window.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/system/Screen.h"
#include "engine/ui/Input.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Toggle.h"
#include "support/Stage.h"

static void mouse(Uint32 type, int x, int y) {
  SDL_Event event{};
  event.type = type;
  event.button.button = SDL_BUTTON_LEFT;
  event.button.x = x;
  event.button.y = y;
  SDL_PushEvent(&event);
}

static void key(SDL_Keycode code, Uint16 mod = 0, SDL_Scancode place = SDL_SCANCODE_UNKNOWN,
                bool repeats = false) {
  SDL_Event event{};
  event.key.repeat = repeats;
  event.type = SDL_KEYDOWN;
  event.key.keysym.scancode = place;
  event.key.keysym.sym = code;
  event.key.keysym.mod = mod;
  SDL_PushEvent(&event);
}

static void type(const char* text) {
  SDL_Event event{};
  event.type = SDL_TEXTINPUT;
  strncpy(event.text.text, text, sizeof event.text.text - 1);
  SDL_PushEvent(&event);
}

TEST(WindowEvents, ReachControlsWhereTheyAreSeen) {
  Stage stage;
  Window window("Test", 540, 1170, true);
  WindowEvents::Fit(window);
  // The window's 540 by 1170 points become 1080 by 2340 units, two to a point.
  EXPECT_FLOAT_EQ(Screen::Height, 2340);
  auto frame = [&](int count = 1) {
    for (; count; --count) {
      WindowEvents::Take(window);
      stage.frame();
    }
  };
  Node* toggle = Resources::Get<Template>("parts/toggle")->make(&stage.canvas());
  toggle->setAnchors({0, 1}, {0, 1});  // the upper left corner
  toggle->setAnchored({100, -100});
  Node* input = Resources::Get<Template>("parts/input")->make(&stage.canvas());
  frame();

  mouse(SDL_MOUSEBUTTONDOWN, 40, 40);
  mouse(SDL_MOUSEBUTTONUP, 40, 40);
  frame(2);
  EXPECT_TRUE(toggle->get<Toggle>()->on());
  // SDL counts y from the top, the canvas from the bottom: 40 points are 80 units, and 2340 - 80
  // is 2260.
  EXPECT_EQ(Input::Mouse().at, (Vector{80, 2260}));

  mouse(SDL_MOUSEBUTTONDOWN, 270, 585);
  frame();
  mouse(SDL_MOUSEBUTTONUP, 270, 585);
  frame(2);
  EXPECT_TRUE(SDL_IsTextInputActive());
  type("Ines");
  key(SDLK_BACKSPACE);
  // Backspace has left "Ine". This selects all of it, and the arrow drops the selection with the
  // caret at the end. Were AltGr taken for Ctrl, the "a" would replace the text instead of making
  // "Inea".
  key(SDLK_a, KMOD_LCTRL);
  key(SDLK_RIGHT);
  key(SDLK_a, KMOD_LCTRL | KMOD_RALT);  // AltGr on Windows: a letter follows
  type("a");
  frame();
  EXPECT_EQ(input->get<InputField>()->text(), "Inea");
  // The key's symbol is no Latin "a", so the shortcut has to be known by the key's place. It
  // selects all, and "b" replaces it.
  key(0x444, KMOD_LCTRL, SDL_SCANCODE_A);  // a Russian keyboard
  type("b");
  frame();
  EXPECT_EQ(input->get<InputField>()->text(), "b");
  int confirmed = 0;
  WindowEvents::OnEnter->listen(nullptr, [&] { ++confirmed; });
  key(SDLK_RETURN);
  frame();
  EXPECT_EQ(confirmed, 0) << "it is for the field alone";
  key(SDLK_ESCAPE);
  frame(2);
  EXPECT_FALSE(SDL_IsTextInputActive());

  for (bool repeats : {false, true, true}) key(SDLK_RETURN, 0, SDL_SCANCODE_UNKNOWN, repeats);
  frame();
  EXPECT_EQ(confirmed, 1) << "a key that is held confirms one dialog, not all that follow";
}
