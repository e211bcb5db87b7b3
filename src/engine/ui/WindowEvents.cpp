/*
 * Empties SDL's queue and passes on what it finds: pointers to Input, keys and letters to the
 * field with the focus, changes of the window and the app to Screen and App. Positions come with y
 * downwards and leave in Screen's units with y upwards. Only when the queue is empty does Take()
 * adjust the system's keyboard, the caret's place and the screen saver, so these follow the state
 * that all the events have left.
 */
#include "engine/ui/WindowEvents.h"

#include <SDL.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/draw/Window.h"
#include "engine/scene/App.h"
#include "engine/system/Screen.h"
#include "engine/ui/Input.h"
#include "engine/ui/InputField.h"

// A notch of the wheel counts as some lines, like on the rest of the desktop.
constexpr float stepsPerNotch = 4;

void WindowEvents::Fit(const Window& window) {
  float width = float(window.width()), height = float(window.height());
  const auto [left, top, right, bottom] = Window::Notch;
  const float density = window.density();
  // The notch is scaled by the density to match the width and height. With a density of 2, a width
  // of 800 and 10 at both sides, the safe part starts at 20 and is 760 wide.
  const Rect safe{left * density, bottom * density, width - (left + right) * density,
                  height - (top + bottom) * density};
  Screen::Fit(width, height, window.dotsPerInch(), safe);
}

// SDL counts points from the upper left corner of the window.
static Vector onScreen(const Window& window, float x, float y) {
  // The margin is taken off before the scale. With a density of 2, a margin of 100 and a scale of
  // 2, x = 150 becomes (300 - 100) / 2 = 100.
  return Vector{(x * window.density() - float(window.margin())) / Screen::Scale,
                Screen::Height - y * window.density() / Screen::Scale};
}

// Fingers get the lowest free numbers.
static int numberOf(SDL_FingerID finger, bool lifts) {
  // A finger's number is its place in this list, which lasts between events. Two fingers get 0 and
  // 1; when the first lifts, its place is marked free and the next finger gets 0, while the other
  // keeps 1. A lifting finger still gets the number it had.
  static std::vector<SDL_FingerID> fingers;
  constexpr SDL_FingerID free = -1;
  auto place = std::find(fingers.begin(), fingers.end(), finger);
  if (place == fingers.end()) place = std::find(fingers.begin(), fingers.end(), free);
  if (place == fingers.end()) place = fingers.insert(fingers.end(), free);
  *place = lifts ? free : finger;
  return int(place - fingers.begin());
}

// Where letters are not Latin, the one that the key writes elsewhere.
static SDL_Keycode codeOf(const SDL_Keysym& pressed) {
  const bool isLetter = pressed.scancode >= SDL_SCANCODE_A && pressed.scancode <= SDL_SCANCODE_Z;
  if (!isLetter || pressed.sym <= SDLK_z) return pressed.sym;
  // Both codes run from A to Z without gaps. On a Cyrillic layout the key at the place of C gives
  // SDLK_a + 2, which is SDLK_c, so copying works there.
  return SDLK_a + (pressed.scancode - SDL_SCANCODE_A);
}

static void pressInField(InputField& field, const SDL_Keysym& pressed) {
  using Key = InputField::Key;
  struct Binding {
    SDL_Keycode code;
    bool control;
    Key key;
  };
  static const Binding bindings[]{{SDLK_LEFT, false, Key::Left},
                                  {SDLK_RIGHT, false, Key::Right},
                                  {SDLK_UP, false, Key::Up},
                                  {SDLK_DOWN, false, Key::Down},
                                  {SDLK_HOME, false, Key::Home},
                                  {SDLK_END, false, Key::End},
                                  {SDLK_BACKSPACE, false, Key::Backspace},
                                  {SDLK_DELETE, false, Key::Delete},
                                  {SDLK_RETURN, false, Key::Enter},
                                  {SDLK_KP_ENTER, false, Key::Enter},
                                  {SDLK_ESCAPE, false, Key::Escape},
                                  {SDLK_a, true, Key::All},
                                  {SDLK_c, true, Key::Copy},
                                  {SDLK_x, true, Key::Cut},
                                  {SDLK_v, true, Key::Paste}};
  // On Windows AltGr, which writes letters like "ą" and "ć", comes with a Control of its own.
  const bool hasAlt = pressed.mod & (KMOD_ALT | KMOD_MODE);
  // The Command key of a Mac counts as Control.
  const bool control = !hasAlt && (pressed.mod & (KMOD_CTRL | KMOD_GUI));
  auto meant = [&](const Binding& key) {
    // Arrows and the like match with Control too, and the field is told of it. The letters need
    // it; without it they are left to the text input.
    return key.code == codeOf(pressed) && (control || !key.control);
  };
  const auto* binding = std::ranges::find_if(bindings, meant);
  if (binding != std::end(bindings)) field.press(binding->key, pressed.mod & KMOD_SHIFT, control);
}

static void pressKey(const SDL_KeyboardEvent& event) {
  const SDL_Keycode key = event.keysym.sym;
  // Looked up before the key is passed on: an Enter that goes to a field does not call OnEnter()
  // as well, even if the field gives up the focus over it.
  InputField* field = InputField::Focused();
  if (field) pressInField(*field, event.keysym);
  // A held Backspace goes on deleting in the field, but going back and confirming happen once per
  // press.
  if (event.repeat) return;
  if (key == SDLK_ESCAPE || key == SDLK_AC_BACK) WindowEvents::OnBack();
  if (!field && (key == SDLK_RETURN || key == SDLK_KP_ENTER)) WindowEvents::OnEnter();
}

// The system's keyboard is up while a field has the focus, and its
// suggestions lie beside the caret.
static void followFocus(const Window& window) {
  InputField* field = InputField::Focused();
  if (!field) {
    if (SDL_IsTextInputActive()) SDL_StopTextInput();
    return;
  }
  if (!SDL_IsTextInputActive()) SDL_StartTextInput();
  // Only compared, never followed, so the field may be gone by now.
  static const InputField* lastField = nullptr;
  // What was being composed in another field stands there now.
  if (std::exchange(lastField, field) != field) SDL_ClearComposition();
  static Rect last;
  Rect caret = field->caretOnScreen();
  if (caret == last) return;
  last = caret;
  // The way back from onScreen(): from Screen's units to SDL's points, with the margin added again
  // and y counted from the upper edge.
  float points = Screen::Scale / window.density();
  SDL_Rect place{int(caret.x * points + float(window.margin()) / window.density()),
                 int((Screen::Height - caret.top()) * points), 1, int(caret.height * points)};
  SDL_SetTextInputRect(&place);
}

static void takeOne(const Window& window, const SDL_Event& event) {
  auto finger = [&](const SDL_TouchFingerEvent& touch) {  // these come as shares of the window
    const float margin = float(window.margin()) / Screen::Scale;
    // The shares span both margins: with a width of 1000 and margins of 100, 0 becomes -100 and 1
    // becomes 1100.
    return Vector{touch.x * (Screen::Width + 2 * margin) - margin, (1 - touch.y) * Screen::Height};
  };
  switch (event.type) {
    case SDL_MOUSEBUTTONDOWN:
      if (event.button.button == SDL_BUTTON_LEFT)
        Input::Press(Input::MouseFinger,
                     onScreen(window, float(event.button.x), float(event.button.y)));
      break;
    case SDL_MOUSEBUTTONUP:
      if (event.button.button == SDL_BUTTON_LEFT)
        Input::Lift(Input::MouseFinger,
                    onScreen(window, float(event.button.x), float(event.button.y)));
      break;
    case SDL_MOUSEMOTION:
      Input::Move(Input::MouseFinger,
                  onScreen(window, float(event.motion.x), float(event.motion.y)));
      break;
    case SDL_MOUSEWHEEL:
      // Half a notch on a fine wheel gives 2 steps.
      Input::Wheel(Input::Mouse().at, event.wheel.preciseY * stepsPerNotch);
      break;
    case SDL_FINGERDOWN:
      Input::Press(numberOf(event.tfinger.fingerId, false), finger(event.tfinger));
      break;
    case SDL_FINGERMOTION:
      Input::Move(numberOf(event.tfinger.fingerId, false), finger(event.tfinger));
      break;
    case SDL_FINGERUP:
      Input::Lift(numberOf(event.tfinger.fingerId, true), finger(event.tfinger));
      break;
    case SDL_TEXTINPUT:
      if (InputField* field = InputField::Focused()) field->insert(event.text.text);
      break;
    case SDL_TEXTEDITING:
      if (InputField* field = InputField::Focused()) field->compose(event.edit.text);
      break;
    case SDL_TEXTEDITING_EXT:  // a long one
      if (InputField* field = InputField::Focused()) field->compose(event.editExt.text);
      // SDL leaves this text to the receiver, so it is freed once compose() is done with it, and
      // also when no field has the focus.
      SDL_free(event.editExt.text);
      break;
    case SDL_KEYDOWN:
      pressKey(event.key);
      break;
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) WindowEvents::Fit(window);
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) App::Focused(true);
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) App::Focused(false);
      break;
    case SDL_APP_WILLENTERBACKGROUND:
      App::Paused(true);
      break;
    case SDL_APP_DIDENTERFOREGROUND:
      App::Paused(false);
      break;
    case SDL_QUIT:
      App::Quit();
      break;
  }
}

void WindowEvents::Take(Window& window) {
  SDL_Event event;
  while (SDL_PollEvent(&event)) takeOne(window, event);
  followFocus(window);
  // Only in front: a computer on which the game was left open has to lock and sleep.
  const bool keepsAwake = App::KeepAwake && SDL_GetKeyboardFocus();
  // Unequal means that the screen saver is already as it should be: kept awake with it off, or the
  // reverse. So SDL is called only on a change.
  if (keepsAwake != bool(SDL_IsScreenSaverEnabled())) return;
  if (keepsAwake)
    SDL_DisableScreenSaver();
  else
    SDL_EnableScreenSaver();
}
