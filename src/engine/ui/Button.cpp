/*
 * Turns touches into clicks and lets the picture follow the state. Touches and hiding go through
 * press(), which calls showState() only on a change. showState() picks the art and works out
 * _depth, frame() moves _sunk between 0 and 1, and draw() sinks the painter by the product of the
 * two.
 */
#include "engine/ui/Button.h"

#include <algorithm>

#include "base/Clock.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/scene/Resources.h"
#include "engine/text/Theme.h"
#include "engine/ui/Image.h"
#include "engine/ui/Input.h"
#include "engine/ui/Painter.h"
#include "engine/ui/Text.h"
#include "engine/ui/TouchEvent.h"

static constexpr float secondsDown = 0.06f, secondsUp = 0.12f;

void Button::describe(Class<Button>& c) {
  c.event("clicked", &Button::clicked).operation("click", &Button::click);
}

void Button::click() {
  if (usable()) clicked();
}

bool Button::touch(const TouchEvent& event) {
  switch (event.kind) {
    case TouchEvent::Down:
      press(usable());
      return true;
    case TouchEvent::Up:
      press(false);
      return true;
    case TouchEvent::Click:
      // With no listener the click is still taken, but Input::Tapped() is not told of it.
      if (usable() && clicked.any()) {
        clicked();
        Input::Tapped();
      }
      return true;
    default:
      return false;
  }
}

void Button::hidden() {
  press(false);
  // Ends the way back up at once instead of leaving the rest of it to frame().
  _sunk = 0;
}

void Button::press(bool pressed) {
  if (_pressed == pressed) return;
  _pressed = pressed;
  showState();
}

// What lies on it in ink or white turns grey with it; coloured pictures stay.
static void grey(Node& node, std::optional<Colour> colour) {
  for (Node* child : node.children()) {
    auto* graphic = child->get<Graphic>();
    const auto* image = child->get<Image>();
    const Sprite* picture = image ? image->sprite().get() : nullptr;
    // An image without a picture counts as coloured too, so it keeps its colour.
    const bool isColoured = image && !(picture && picture->name.starts_with("icons/glyph/"));
    if (graphic && !isColoured) graphic->setStateColour(colour);
    // A button further down is tinted itself, but what lies on it is left alone.
    if (!child->get<Button>()) grey(*child, colour);
  }
}

void Button::showState() {
  auto* image = node().get<Image>();
  if (!image || !image->sprite()) return;
  const Sprite& sprite = *image->sprite();
  const std::string& art = !interactable() ? sprite.disabled : _pressed ? sprite.pressed : "";
  image->setStateSprite(art.empty() ? nullptr : Resources::Get<Sprite>(art));
  // A picture that is drawn as a whole grows with its button, and so does the depth painted in it.
  const float grown = node().height() / std::max(1.0f, sprite.nativeSize().y);
  // A picture with a border keeps its painted depth at any height. One without, 100 high and drawn
  // at 150, turns a labelDown of 8 into 12.
  _depth = sprite.labelDown * (sprite.border.any() ? 1 : grown);
  if (!sprite.disabled.empty())
    grey(node(), interactable() ? std::nullopt : std::optional(Theme::App().colour("ink_soft")));
}

void Button::frame() {
  float wanted = _pressed ? 1 : 0;
  if (_sunk == wanted) return;
  // A frame of 0.02 seconds moves it by a third on the way down and a sixth on the way up. The
  // clamping below lands on exactly 1 or 0, which the comparison above needs to come to rest.
  float step = Clock::App().frame / (_pressed ? secondsDown : secondsUp);
  _sunk = _pressed ? std::min(1.0f, _sunk + step) : std::max(0.0f, _sunk - step);
}

void Button::draw(Painter& painter) {
  if (_sunk > 0) painter.sink({0, -_depth * _sunk});
}
