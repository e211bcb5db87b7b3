/*
 * Switches a backdrop between three looks, each a state that fades the art and the dimmer to its
 * own pair of alphas. The public calls only change the state, and the fading happens as the new
 * state is entered. The states share a parent that finds the machine and does the fading.
 */
#include "presentation/scenery/SharedMainBackground.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/SettingHelpers.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Image.h"

class SharedMainBackground::ParentState : public MonoState {
 public:
  // Each state has to call this before it fades, since fade() and darkAlpha() go through the
  // reference set here.
  void enter(const Map&) override { _m = machine<SharedMainBackground>(); }

 protected:
  // Only the goals are given, so the looks can follow each other in any order.
  void fade(float art, float dimmer) {
    Tween::Fade(_m->_art, art, 0.25f);
    Tween::Fade(_m->_dimmer, dimmer, 0.25f);
  }
  float darkAlpha() const { return _m->_darkAlpha; }

 private:
  Ref<SharedMainBackground> _m;
};

class SharedMainBackground::StateRegular : public ParentState {
  void enter(const Map& parameters) override {
    ParentState::enter(parameters);
    fade(1, 0);
  }
};

class SharedMainBackground::StateDark : public ParentState {
  void enter(const Map& parameters) override {
    ParentState::enter(parameters);
    // The art stays at full strength and is darkened by the dimmer in front of it alone.
    fade(1, darkAlpha());
  }
};

class SharedMainBackground::StateHidden : public ParentState {
  void enter(const Map& parameters) override {
    ParentState::enter(parameters);
    fade(0, 0);
  }
};

void SharedMainBackground::describe(Class<SharedMainBackground>& c) {
  c.field("_dimmer", &SharedMainBackground::_dimmer).field("_art", &SharedMainBackground::_art);
  c.operation("toRegular", &SharedMainBackground::toRegular)
      .operation("toDark", &SharedMainBackground::toDark);
  c.operation("toHidden", &SharedMainBackground::toHidden)
      .global("Make", &SharedMainBackground::Make);
  c.states<StateRegular, StateDark, StateHidden>();
}

Ref<SharedMainBackground> SharedMainBackground::Make() {
  auto background = FactoryHelpers::create<SharedMainBackground>("shared/sharedMainBackground");
  // A backdrop that does not come from Make() keeps an alpha of 0, and its dark look is then the
  // same as the regular one.
  if (background)
    background->_darkAlpha = SettingHelpers::settingFloat(Setting::DarkBackgroundAlpha);
  return background;
}

void SharedMainBackground::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::BottomMost);
}

void SharedMainBackground::toRegular() { toState<StateRegular>(); }
void SharedMainBackground::toDark() { toState<StateDark>(); }
void SharedMainBackground::toHidden() { toState<StateHidden>(); }
