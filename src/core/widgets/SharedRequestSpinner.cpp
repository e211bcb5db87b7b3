/*
 * Shows a busy sign while server requests are open, after a short delay. The number of active
 * requests drives the states: zero leads to idle, which hides the art, and a request during idle
 * starts the delay, which adds up frame times and then passes on to visible.
 */
#include "core/widgets/SharedRequestSpinner.h"

#include <algorithm>

#include "base/Clock.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalConnectionError.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "server/transport/ServerRequest.h"

static constexpr float patience = 1;  // seconds

class SharedRequestSpinner::StateIdle : public MonoState {
 public:
  void enter(const Map&) override { machine<SharedRequestSpinner>()->_art->hide(); }
};
class SharedRequestSpinner::StateVisible : public MonoState {
 public:
  void enter(const Map&) override { frame(); }
  // That dialog says what the wait is for, right where the art would be.
  void frame() override {
    Node& art = *machine<SharedRequestSpinner>()->_art;
    // Leaves out a sign on the art itself, which would otherwise keep the spinner hidden by its
    // own presence.
    auto another = [&](BusySign* sign) { return &sign->node() != &art; };
    // Asked anew in each frame, so the art comes back once the dialog or the other sign has gone.
    art.show(!Scene::First<ModalConnectionError>() &&
             std::ranges::none_of(Scene::All<BusySign>(), another));
  }
};
class SharedRequestSpinner::StateDelay : public MonoState {
 public:
  void frame() override {
    _count += Clock::App().frame;
    if (_count >= patience) toState<StateVisible>();
  }

 private:
  float _count = 0;
};

void BusySign::describe(Class<BusySign>&) {}

void SharedRequestSpinner::describe(Class<SharedRequestSpinner>& c) {
  c.field("_art", &SharedRequestSpinner::_art).states<StateIdle, StateDelay, StateVisible>();
}

Ref<SharedRequestSpinner> SharedRequestSpinner::Make() {
  return FactoryHelpers::create<SharedRequestSpinner>("shared/sharedRequestSpinner");
}

void SharedRequestSpinner::create() {
  MonoStateMachine::create();
  // Idle is entered only in start, so until then the art has to be hidden here.
  _art->hide();
}

void SharedRequestSpinner::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::DoNotDestroy);
  ServerRequest::OnActiveRequestCountChanged->listen(this,
                                                     [this](int count) { countChanged(count); });
  toState<StateIdle>();
}

void SharedRequestSpinner::countChanged(int activeRequests) {
  // Only idle starts the delay: a count going from 1 to 2 neither restarts a running wait nor
  // hides a visible sign.
  if (activeRequests == 0)
    toState<StateIdle>();
  else if (state<StateIdle>())
    toState<StateDelay>();
}
