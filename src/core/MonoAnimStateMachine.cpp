/*
 * Plays the clips that belong to a state's object and calls back when one ends. Entering a state
 * chooses the clips and the animator, so that must come before runStateAnim. Each frame of the
 * state then checks whether the clip is done.
 */
#include "core/MonoAnimStateMachine.h"

#include "engine/effects/Animator.h"
#include "engine/values/Class.h"

void MonoAnimStateMachine::describe(Class<MonoAnimStateMachine>& c) {
  c.field("_stateAnimClips", &MonoAnimStateMachine::_stateAnimClips);
  c.operation("InvokeCallback", &MonoAnimStateMachine::InvokeCallback);
}

static bool sameName(const std::string& a, const std::string& b) {
  // Giving both ends makes names of different lengths unequal; "Intro" and "intro" match.
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) { return tolower(x) == tolower(y); });
}

void MonoAnimStateMachine::setupStateAnimations(Node& stateObject) {
  auto configured = std::find_if(_stateAnimClips.begin(), _stateAnimClips.end(),
                                 [&](const auto& entry) { return sameName(entry.first, stateObject.name); });
  // An object without an entry gets an empty set, so that the clips of the state before do not
  // linger.
  _clips = configured == _stateAnimClips.end() ? StringAnimationDictionary() : configured->second;
  auto* own = stateObject.get<Animator>();
  _sharedAnimator = own ? own : &stateObject.add<Animator>();
}

bool MonoAnimStateMachine::runStateAnim(const std::string& animType, std::function<void()> callback) {
  auto clip = _clips.find(animType);
  if (clip == _clips.end()) {
    // With no clip to wait for, the callback runs at once, before this returns false.
    if (callback) callback();
    return false;
  }
  _sharedAnimator->play(clip->second);
  _playing = true;
  _animCallback = std::move(callback);
  return true;
}

void MonoAnimStateMachine::InvokeCallback() {
  if (_animCallback) _animCallback();
}

void MonoAnimStateMachine::endWhenDone() {
  if (!_playing || !_sharedAnimator || !_sharedAnimator->done()) return;
  // Cleared before the callback, which may start the next clip and set it again; clearing it
  // afterwards would lose that clip's end.
  _playing = false;
  InvokeCallback();
}

void MonoAnimStateMachine::MonoAnimState::enter(const Map&) {
  if (Node* object = currentStateObject()) machine<MonoAnimStateMachine>()->setupStateAnimations(*object);
}

void MonoAnimStateMachine::MonoAnimState::frame() { machine<MonoAnimStateMachine>()->endWhenDone(); }
