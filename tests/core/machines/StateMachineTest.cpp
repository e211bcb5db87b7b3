/*
 * Runs state machines through their changes and tests the timer, lock and animations that work
 * beside them. States of Lamp write what happens to them into one shared string, which the tests
 * compare as a trace of the order. Lamp shows a scene object for each state, while Door is a plain
 * machine without a node. Most cases turn on what happens when a change starts inside another one,
 * or when a callback outlives its state.
 */
#include "base/Json.h"
#include "core/machines/MonoAnimStateMachine.h"
#include "core/machines/ResourceLock.h"
#include "core/machines/StateMachine.h"
#include "core/machines/TickingTimer.h"
#include "engine/effects/AnimationClip.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "support/Stage.h"

namespace {
std::string said;
// Hands over the trace and empties it, so that each check sees just what came after the last one.
std::string take() { return std::exchange(said, ""); }

class Lamp : public MonoStateMachine {
  DESCRIBED(Lamp, MonoStateMachine)
 public:
  class StateOff : public MonoState {
   public:
    void enter(const Map& parameters) override {
      said += "off " + std::string(parameters["why"].text()) + " ";
    }
    void frame() override { said += "dark "; }
    void exit() override { said += "leave "; }  // forgets the base
  };
  class StateOn : public MonoState {
   public:
    int power = 0;
  };
  class StateStarting : public MonoState {
   public:
    void enter(const Map&) override {
      // The change happens inside enter, so this state has been left before its own enter returns.
      // The next line still uses the object, which must not be destroyed yet.
      toState<StateOn>();
      said += exited() ? "left " : "stays ";  // still safe to be in
    }
  };
};
void Lamp::describe(Class<Lamp>& c) { c.states<StateOff, StateOn, StateStarting>(); }

Lamp& makeLamp() {
  auto view = Template::FromJson(
      *Json::Read(R"({"name": "lamp", "components": [{"type": "Lamp", "_stateObjects":
      ["@StateOff", "@StateOn", "@StateStarting"]}], "children": [{"name": "StateOff"},
      {"name": "StateOn"}, {"name": "StateStarting"}]})"),
      "test");
  // The trace is global, so what an earlier test left in it is thrown away here.
  take();
  return *view->make()->get<Lamp>();
}

TEST(MonoStateMachineTest, StatesFollowEachOther) {
  Stage stage;
  Lamp& lamp = makeLamp();
  Node* off = lamp.node().find("StateOff");
  EXPECT_FALSE(off->shown());
  lamp.toState<Lamp::StateOff>({{"why", "new"}});
  EXPECT_TRUE(off->shown());
  EXPECT_EQ(lamp.currentStateObject(), off);
  stage.frame();
  EXPECT_EQ(take(), "off new dark ");

  // Holding the state by a shared pointer lets the test question it after the machine has moved
  // on.
  auto left = std::static_pointer_cast<Lamp::MonoState>(lamp.state()->shared_from_this());
  bool ran = false, ranAnyway = false;
  // A callback made with later is dropped once its state has been left, while one made with always
  // runs in spite of that.
  auto callback = later(left.get(), [&] { ran = true; });
  auto stubborn = always(left.get(), [&] { ranAnyway = true; });
  lamp.toState<Lamp::StateOn>()->power = 3;
  callback();
  stubborn();
  EXPECT_FALSE(ran);
  // StateOff overrides exit without calling the base, and still counts as exited: the mark can't
  // depend on the override.
  EXPECT_TRUE(left->exited() && ranAnyway);
  EXPECT_EQ(lamp.state<Lamp::StateOn>()->power, 3);
  EXPECT_FALSE(off->shown());

  // An unknown name throws, but an index out of range just gives null. Neither may disturb the
  // state that is active.
  EXPECT_THROW(lamp.toStateByName("StateBroken"), std::runtime_error);  // not listed
  EXPECT_FALSE(lamp.state()->exited());
  EXPECT_FALSE(lamp.toStateByIndex(3));
  EXPECT_TRUE(lamp.toStateByIndex(0));
  auto last = lamp.state()->shared_from_this();
  destroy(lamp.node());
  stage.frame();
  EXPECT_TRUE(last->exited());
  EXPECT_FALSE(last->machine<Lamp>());
}

TEST(MonoStateMachineTest, AnObjectThatNoStateShowsIsTold) {
  Stage stage;
  // The name in the scene lacks one letter of StateOff, and the message has to suggest the nearest
  // state. The log must hold this one error and no more.
  stage.expectError("has no StateOf; nearest: StateO");
  Template::FromJson(*Json::Read(R"({"name": "lamp", "components": [{"type": "Lamp",
      "_stateObjects": ["@StateOf"]}], "children": [{"name": "StateOf"}]})"),
                     "test")
      ->make();
  stage.frame();
  EXPECT_EQ(stage.log().size(), 1u);
}

TEST(MonoStateMachineTest, AStateWithoutItsObjectIsTold) {
  Stage stage;
  stage.expectError("shows nothing in StateOff");
  Ref<Lamp> lamp = Template::FromJson(*Json::Read(R"({"name": "lamp", "components": [
      {"type": "Lamp", "_stateObjects": ["@StateOn"]}], "children": [{"name": "StateOn"}]})"),
                                      "test")
                       ->make()
                       ->get<Lamp>();
  lamp->toState<Lamp::StateOn>();
  lamp->toState<Lamp::StateOff>();
  stage.frame();
  EXPECT_EQ(stage.log().size(), 1u);
}

TEST(MonoStateMachineTest, AStateMayMoveOnWhileItIsEntered) {
  Stage stage;
  Lamp& lamp = makeLamp();
  lamp.toState<Lamp::StateOff>();
  take();
  auto name = [](Lamp::MonoState* state) {
    return dynamic_cast<Lamp::StateOn*>(state) ? "on" : "other";
  };
  lamp.onStateChanged.listen(nullptr, [&](auto* now, auto* old) {
    said += name(now) + std::string("<") + name(old) + " ";
  });
  // The result is null because the lamp is no longer in the state asked for. The inner change
  // reports first, then enter goes on and adds "left", and then the outer change reports. By then
  // it too names StateOn as the present state.
  EXPECT_FALSE(lamp.toState<Lamp::StateStarting>());
  EXPECT_EQ(take(), "leave on<other left on<other ");
}

TEST(MonoStateMachineTest, HooksHoldAndVetoChanges) {
  Stage stage;
  Lamp& lamp = makeLamp();
  std::optional<Hook> held;
  lamp.hookBeforeStateChange().add(&lamp, [&](Hook hook) { held = hook; });
  // While the hook is held the change is pending and the lamp has no state. Halting drops the
  // change for good, so the second attempt needs a new call, whose hook is then resumed.
  EXPECT_FALSE(lamp.toState<Lamp::StateOn>());
  EXPECT_FALSE(lamp.state());
  held->halt();
  EXPECT_FALSE(lamp.state());
  lamp.toState<Lamp::StateOn>();
  held->resume();
  EXPECT_TRUE(lamp.state<Lamp::StateOn>());
}

TEST(MonoStateMachineTest, OneMachineFollowsAnother) {
  Stage stage;
  Lamp &leader = makeLamp(), &follower = makeLamp();
  leader.toState<Lamp::StateOn>();
  // The second argument is the state for whatever the map doesn't name. Binding also follows the
  // leader's present state at once, and later StateOff is reached through that fallback.
  follower.bindToStateMachine(leader, Lamp::StateClass::Of<Lamp::StateOff>(),
                              {{typeid(Lamp::StateOn), Lamp::StateClass::Of<Lamp::StateOn>()}});
  EXPECT_TRUE(follower.state<Lamp::StateOn>());
  leader.toState<Lamp::StateOff>();
  EXPECT_TRUE(follower.state<Lamp::StateOff>());
}

struct Door : StateMachine {
  struct Open : StateOf<Door> {
    void enter() override { m()->opened++; }
  };
  struct Ajar : State {
    void enter() override { toState<Open>(); }
  };
  int opened = 0;
};

TEST(StateMachineTest, GivesWhatItEnteredAndReportsWhereItIs) {
  Stage stage;
  Door door;
  door.toState<Door::Open>();
  door.onStateChanged.listen(nullptr, [&](auto* now, auto*) {
    said += dynamic_cast<Door::Open*>(now) ? "open " : "ajar ";
  });
  take();
  // Unlike the Lamp, a plain machine returns the state it entered even if that one has already
  // moved on. Both reports name Open, since each tells where the door is by then.
  auto entered = door.toState<Door::Ajar>();
  EXPECT_TRUE(entered && door.state<Door::Open>());
  EXPECT_EQ(take(), "open open ");
  // One entry came before the listener was added, the other through Ajar.
  EXPECT_EQ(door.opened, 2);
  auto last = door.state()->shared_from_this();
  door.dispose();
  EXPECT_FALSE(door.state() || last->living() || last->machine<Door>());
}

TEST(StateMachineTest, AStateLivesAgainWhenItIsEnteredAgain) {
  Stage stage;
  Door door;
  auto open = door.toState<Door::Open>();
  // The callback belongs to the first stay in this state. Entering the same object again makes it
  // live, but must not revive the old callback, while a new one runs.
  auto stale = later(open.get(), [] { FAIL(); });
  door.toState<Door::Open>();
  door.toState(open);
  later(open.get(), [&] { door.opened = 100; })();
  stale();
  EXPECT_EQ(door.opened, 100);
}

TEST(TickingTimerTest, EndsAlthoughItsLastTickThrows) {
  Stage stage;
  stage.expectError("Oh");
  int completed = 0;
  TickingTimer timer(
      1, [] { throw std::runtime_error("Oh"); }, 2, [&] { ++completed; });
  stage.run(2.5f);
  EXPECT_EQ(completed, 1);
  EXPECT_FALSE(timer.ticking());
}

TEST(ResourceLockTest, TheMoreUrgentTakesTheKey) {
  ResourceLock lock;
  auto held = lock.obtainImmediate(5);
  int invalidated = 0, got = 0;
  auto listening = held->onInvalidated.add([&] { ++invalidated; });
  // Priority 3 has to wait behind 5, and the request with 4 is withdrawn. Priority 7 gets the key
  // at once and makes the held one invalid. When it is released, the waiting 3 is served, so got
  // is 3 and not 1000.
  int waiting = lock.obtain([&](auto key) { got += int(key->priority); }, 3);
  lock.stopWaiting(lock.obtain([&](auto) { got = 1000; }, 4));
  EXPECT_TRUE(waiting && !got && !lock.obtainImmediate(4));
  std::shared_ptr<ResourceLock::Key> urgent;
  lock.obtain([&](auto key) { urgent = key; }, 7);
  EXPECT_EQ(invalidated, 1);
  EXPECT_TRUE(lock.acceptsKey(urgent) && !lock.acceptsKey(held));
  urgent->release();
  EXPECT_EQ(got, 3);
}

class Owl : public MonoAnimStateMachine {
  DESCRIBED(Owl, MonoAnimStateMachine)
 public:
  class StateAwake : public MonoAnimState {};
};
void Owl::describe(Class<Owl>& c) { c.states<StateAwake>(); }

TEST(MonoAnimStateMachineTest, PlaysTheClipsOfItsState) {
  Stage stage;
  auto clip = std::make_shared<AnimationClip>();
  clip->length = 0.5f;
  Owl& owl = Node::Make("owl").add<Owl>();
  // The name of the node differs from that of the state in case alone, and the clips must still be
  // found for it.
  Node& awake = Node::Make("stateawake");
  Owl::Info().field("_stateAnimClips")->set(owl, Map{{"StateAwake", Map{{"wave", clip}}}});
  owl.setupStateAnimations(awake);
  owl.toState<Owl::StateAwake>();
  std::string order;
  // An unknown clip returns false but still calls back, so a caller that waits for the end is not
  // stuck.
  EXPECT_FALSE(owl.runStateAnim("fly", [&] { order += "none "; }));
  EXPECT_TRUE(owl.runStateAnim("wave", [&] { order += "waved "; }));
  stage.run(0.4f);
  EXPECT_EQ(order, "none ");
  stage.run(1);
  EXPECT_EQ(order, "none waved ");

  // One clip may follow another.
  owl.runStateAnim(
      "wave", [&, word = std::string("a word that is too long to lie in the callback itself ")] {
        owl.runStateAnim("wave");
        // The captured text is read after the next clip has started, so replacing the running clip
        // must not destroy the callback that is still at work.
        order = word;
      });
  stage.run(0.6f);
  EXPECT_EQ(order.substr(0, 6), "a word");
}
}  // namespace
