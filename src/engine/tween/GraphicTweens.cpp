/*
 * Makes the tweens for opacity, colour, fill and camera size. Each method hands `change` the
 * target, the end value, the seconds and a pair of functions, one that reads the property and one
 * that writes it. Single numbers travel as double and are narrowed to float only when written.
 */
#include "engine/tween/Change.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"

Tween Tween::Fade(Ref<Group> group, float alpha, float seconds) {
  return change<Group, double>(
      group, alpha, seconds, [](Group& g) { return double(g.alpha); },
      [](Group& g, const double& value) { g.alpha = float(value); });
}

Tween Tween::Fade(Ref<Graphic> graphic, float alpha, float seconds) {
  return change<Graphic, double>(
      graphic, alpha, seconds, [](Graphic& g) { return double(g.alpha()); },
      [](Graphic& g, const double& value) { g.setAlpha(float(value)); });
}

// The leading `::` is needed: within Tween the plain name Colour means this method, not the type.
Tween Tween::Colour(Ref<Graphic> graphic, ::Colour to, float seconds) {
  return change<Graphic, ::Colour>(
      graphic, to, seconds, [](Graphic& g) { return g.colour(); },
      [](Graphic& g, const ::Colour& value) { g.setColour(value); });
}

Tween Tween::Fill(Ref<Image> image, float to, float seconds) {
  return change<Image, double>(
      image, to, seconds, [](Image& i) { return double(i.fill()); },
      [](Image& i, const double& value) { i.setFill(float(value)); });
}

Tween Tween::Zoom(Ref<Camera> camera, float size, float seconds) {
  return change<Camera, double>(
      camera, size, seconds, [](Camera& c) { return double(c.size); },
      [](Camera& c, const double& value) { c.size = float(value); });
}
