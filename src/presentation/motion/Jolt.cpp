/*
 * Keeps both shakes on the icon itself, so that the next landing finds and finishes them first;
 * otherwise it would take a shaken pose for the rest.
 */
#include "presentation/motion/Jolt.h"

#include "engine/names/Class.h"

void Jolt::describe(Class<Jolt>&) {}

void Jolt::Give(Node& icon, float seconds) {
  Jolt& jolt = icon.getOrAdd<Jolt>();
  for (Tween* shake : {&jolt._place, &jolt._angles})
    if (shake->running()) shake->finish();
  jolt._place = Tween::Shake(icon, seconds, {5, 5, 0}, 10, 30);
  jolt._angles = Tween::ShakeTurn(icon, seconds, {0, 0, 30}, 3, 15);
}
