#pragma once
#include <functional>
#include <memory>
#include <string>

#include "base/Ref.h"
#include "base/Value.h"

class Node;
class Tutorial;

// One entry of a script while it plays. It is made anew each time, and its life ends with its turn:
// so does all that it waits for through later(), timers and events.
class TutorialStep : public Object {
 public:
  // Each file of steps/ has one, and that makes its kinds known by their labels.
  struct Kinds {
    using Maker = std::shared_ptr<TutorialStep> (*)();
    Kinds(std::initializer_list<std::pair<const char*, Maker>> kinds);
  };
  template <class T>
  static std::shared_ptr<TutorialStep> New() {
    return std::make_shared<T>();
  }
  // Throws for an unknown kind.
  static std::shared_ptr<TutorialStep> Make(Tutorial& tutorial, const Value& entry);

  virtual void play() = 0;  // what it throws is logged, and the tutorial stays on it
  virtual void onTutorialPaused() {}
  virtual void onTutorialResumed() {}
  void cleanUp() { endLife(); }

 protected:
  Tutorial& parent() const { return *_parent; }
  const Value& field(std::string_view name) const { return _entry[name]; }
  std::string text(std::string_view name) const { return std::string(_entry[name].text()); }
  void playCallback();                             // it is done
  void completeWhen(std::function<bool()> holds);  // asked at once, then in every frame
  // None if it is just going, with a killed tutorial.
  static Ref<Node> TakeOver(Ref<Node>& retained);
  Value _entry;

 private:
  Tutorial* _parent = nullptr;
};
