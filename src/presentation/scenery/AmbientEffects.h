/*
 * Declares three components with a static Make() that creates them from a template; the trails
 * also act when they start.
 */
#pragma once
#include "engine/scene/Component.h"

// Effects that are nothing but their templates.
class SharedCandleFlame : public Component {
  DESCRIBED(SharedCandleFlame, Component)
 public:
  static Ref<SharedCandleFlame> Make();
  // Nothing is left to set up, so it only hands back the object itself.
  SharedCandleFlame* make() { return this; }
};

class SharedCanvasTrail : public Component {
  DESCRIBED(SharedCanvasTrail, Component)
 public:
  static Ref<SharedCanvasTrail> Make();
  SharedCanvasTrail* make() { return this; }
  void start() override;
};

class SharedParticleTrail : public Component {
  DESCRIBED(SharedParticleTrail, Component)
 public:
  static Ref<SharedParticleTrail> Make();
  SharedParticleTrail* make() { return this; }
  void start() override;
};
