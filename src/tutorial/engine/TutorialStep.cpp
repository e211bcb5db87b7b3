/*
 * Makes steps from script entries by looking up their kind in a shared table, and gives them their
 * common ways to finish. Kinds objects fill the table, and Make then attaches the tutorial and the
 * entry before play can be called.
 */
#include "tutorial/engine/TutorialStep.h"

#include "engine/scene/App.h"
#include "engine/scene/Node.h"
#include "tutorial/engine/Tutorial.h"

static std::map<std::string, TutorialStep::Kinds::Maker, std::less<>>& stepKinds() {
  // Created on first use, since Kinds objects in other files may be constructed in any order at
  // startup.
  static std::map<std::string, TutorialStep::Kinds::Maker, std::less<>> kinds;
  return kinds;
}

TutorialStep::Kinds::Kinds(std::initializer_list<std::pair<const char*, Maker>> kinds) {
  stepKinds().insert(kinds.begin(), kinds.end());
}

std::shared_ptr<TutorialStep> TutorialStep::Make(Tutorial& tutorial, const Value& entry) {
  auto kind = stepKinds().find(entry["kind"].text());
  if (kind == stepKinds().end())
    throw std::runtime_error("No kind of step is called " + std::string(entry["kind"].text()));
  auto step = kind->second();
  step->_parent = &tutorial;
  step->_entry = entry;
  return step;
}

void TutorialStep::playCallback() {
  // A step whose life has ended can no longer move the tutorial on.
  if (living()) parent().onStepComplete();
}

Ref<Node> TutorialStep::TakeOver(Ref<Node>& retained) {
  // The holder is emptied even when the view is dying and none is returned.
  const Ref<Node> view = std::exchange(retained, nullptr);
  return view && !view->dying() ? view : nullptr;
}

void TutorialStep::completeWhen(std::function<bool()> holds) {
  if (holds()) return playCallback();
  nextFrame(later(this, [this, holds] { completeWhen(holds); }));
}
