#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/Value.h"
#include "engine/scene/Node.h"

// A step that a template configures. Classes, operations and fields are reached by name, as far as
// they are described; names that begin with "_" are not.
class ActionItem : public Component {
  DESCRIBED(ActionItem, Component)
 public:
  List args;
  std::vector<std::string> _choices;  // names of operations, of which
  int _choiceIndex = 0;               // this one counts; none when it lies outside

  // Calls back when it is done; one that never does stops the sequence.
  virtual void run(std::function<void()> /*doNext*/) {}

 protected:
  std::string choice() const;
};

// Runs its steps one after the other.
class ActionSequence : public Component {
  DESCRIBED(ActionSequence, Component)
 public:
  std::vector<Ref<ActionItem>> sequence;

  void run();  // from the first step
  void doNext();
  void start() override;

  // Fields by name. One that is missing reads as none and takes nothing.
  static void SetField(Object& object, std::string_view name, const Value& value);
  static Value GetField(const Object& object, std::string_view name);
  template <class T>  // whoever calls it includes Convert.h
  static std::optional<T> GetReference(const Object& object, std::string_view name) {
    Value value = GetField(object, name);
    return value.isNone() ? std::nullopt : value.to<T>();
  }

 private:
  void runStep();
  bool _playOnStart = false;
  size_t _index = 0;
};

class CallComponentMethod : public ActionItem {
  DESCRIBED(CallComponentMethod, ActionItem)
 public:
  void run(std::function<void()> doNext) override;

 private:
  Ref<Component> _component;
};

class CallStaticMethod : public ActionItem {
  DESCRIBED(CallStaticMethod, ActionItem)
 public:
  void run(std::function<void()> doNext) override;

 private:
  std::string _className;
};

// Makes an object with constructor number _choiceIndex. All that it is to do, its constructor does.
class InstantiateClass : public ActionItem {
  DESCRIBED(InstantiateClass, ActionItem)
 public:
  void run(std::function<void()> doNext) override;

 private:
  std::string _className;
};

// Sends a command that takes nothing but the callback for its reply, and goes on at once.
class InstantiateServerCommand : public ActionItem {
  DESCRIBED(InstantiateServerCommand, ActionItem)
 public:
  void run(std::function<void()> doNext) override;

 private:
  std::string _className, _callbackMethod;
  Ref<Component> _callbackComponent;
};

class SetComponentValue : public ActionItem {
  DESCRIBED(SetComponentValue, ActionItem)
 public:
  Ref<Component> component;
  std::string propertyName;
  void run(std::function<void()> doNext) override;

 private:
  std::string _value;
};

class SetObjectValue : public ActionItem {
  DESCRIBED(SetObjectValue, ActionItem)
 public:
  bool active = false;
  void run(std::function<void()> doNext) override;

 private:
  Ref<Node> _target;
};
