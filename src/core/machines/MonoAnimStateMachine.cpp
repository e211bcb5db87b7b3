/*
 * Plays clips for the current state and calls back when one is over. Entering a state picks its
 * clips by the name of the state object, runStateAnim() starts one, and the state's frame() polls
 * the animator until it is done. A state that overrides enter() or frame() has to call these too.
 */
#include "core/machines/MonoAnimStateMachine.h"

#include "core/helpers/TextHelpers.h"
#include "engine/effects/Animator.h"
#include "engine/names/Class.h"

void MonoAnimStateMachine::describe(Class<MonoAnimStateMachine>& c) {
  c.field("_stateAnimClips", &MonoAnimStateMachine::_stateAnimClips);
  c.operation("InvokeCallback", &MonoAnimStateMachine::InvokeCallback);
}

void MonoAnimStateMachine::setupStateAnimations(Node& stateObject) {
  std::string name = TextHelpers::ToLower(stateObject.name);
  // Emptied first, so that a state without clips does not keep those of the one before.
  _clips.clear();
  for (const auto& [state, clips] : _stateAnimClips)
    if (TextHelpers::ToLower(state) == name) _clips = clips;
  _sharedAnimator = stateObject.getOrAdd<Animator>();
}

bool MonoAnimStateMachine::runStateAnim(const std::string& animType,
                                        std::function<void()> callback) {
  auto clip = _clips.find(animType);
  if (clip == _clips.end()) {
    if (callback) callback();
    return false;
  }
  _sharedAnimator->play(clip->second);
  _playing = true;
  _animCallback = std::move(callback);
  return true;
}

void MonoAnimStateMachine::InvokeCallback() {
  auto callback = _animCallback;  // it may play the next clip, which replaces it
  if (callback) callback();
}

void MonoAnimStateMachine::endWhenDone() {
  if (!_playing || !_sharedAnimator || !_sharedAnimator->done()) return;
  // Reset before the callback, which may start the next clip and set it again.
  _playing = false;
  InvokeCallback();
}

void MonoAnimStateMachine::MonoAnimState::enter(const Map&) {
  if (Node* object = currentStateObject())
    machine<MonoAnimStateMachine>()->setupStateAnimations(*object);
}

void MonoAnimStateMachine::MonoAnimState::frame() {
  machine<MonoAnimStateMachine>()->endWhenDone();
}
