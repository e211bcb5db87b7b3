// Steps that reach the game's code by name.
#include "base/Log.h"
#include "engine/names/Convert.h"
#include "engine/scene/Node.h"
#include "tutorial/engine/Tutorial.h"
#include "tutorial/engine/TutorialStep.h"
#include "tutorial/steps/ByName.h"

namespace {
// Goto inherits call, and so takes the same fields to name its method.
struct CallStaticMethod : TutorialStep {
  Value call() const {
    return ByName::call(
        ByName::method(ByName::classOf(text("className")), text("methodName"), true), nullptr,
        field("parameters"));
  }
  void play() override {
    const Value made = call();
    // A component that the method returns is handed over to the tutorial with its node; other
    // results are dropped.
    if (auto* view = made.to<Component*>().value_or(nullptr)) parent().own(view->node());
    playCallback();
  }
};

// The method answers which of the labels to go on at.
struct Goto : CallStaticMethod {
  void play() override {
    // With two labels, 1 jumps to the second, while 2 goes on to the next step, as does -1, which
    // becomes a huge size_t. An answer that is no number throws.
    const auto chosen = size_t(call().toInt().value());
    const List& labels = field("targetTutorialSteps").list();
    if (chosen >= labels.size() || !parent().jumpTo(labels[chosen].text())) playCallback();
  }
};

// Calls the method on the first match alone, and throws at once if there is none, unlike the steps
// that wait.
struct CallComponentMethod : TutorialStep {
  void play() override {
    const ClassInfo& info = ByName::classOf(text("className"));
    const auto targets = ByName::components(info, text("gameObjectName"));
    if (targets.empty()) throw std::runtime_error("There is no " + info.name);
    ByName::call(ByName::method(info, text("methodName"), false), targets.front(),
                 field("parameters"));
    playCallback();
  }
};

struct SetStaticVariable : TutorialStep {
  void play() override {
    const Field& variable =
        ByName::variable(ByName::classOf(text("className")), text("variableName"), true);
    // The old value is read before the change and put back when the tutorial is killed. The
    // closure holds the tutorial and not the step, so it does not depend on the step's life.
    parent().onKill([&variable, &tutorial = parent(), before = variable.get(*this)] {
      variable.set(tutorial, before);
    });
    if (!variable.set(*this, field("value")))
      throw std::runtime_error("The value does not fit " + variable.signature());
    playCallback();
  }
};

struct ModuleMethod : TutorialStep {
  void play() override {
    Component* module = ByName::findModuleByName(text("className"));
    if (!module) throw std::runtime_error("There is no " + text("className"));
    // The step's own entry carries memberName, memberType and parameters, so it is passed whole.
    const Value value = ByName::member(*module, _entry);
    // With another action type the member is called or read, and its value dropped.
    if (field("actionType") == "Store") {
      if (value.isNone()) return Log::Error("Module Method [Module Method] returned a null value!");
      parent().saveToCache(text("cacheKey"), value);
    }
    playCallback();
  }
};

// Both wait for their target too, which a screen that is still coming may lack.
struct WaitForBoolComponent : TutorialStep {
  void play() override {
    // The class is resolved once, so a wrong name throws as soon as the step plays; the targets
    // are looked up anew at each check. A method named here can run many times before it answers
    // true, so it should change nothing.
    completeWhen([this, &info = ByName::classOf(text("className"))] {
      const auto targets = ByName::components(info, text("gameObjectName"));
      return !targets.empty() && ByName::member(*targets.front(), _entry).toBool().value();
    });
  }
};

struct WaitForBool : TutorialStep {
  void play() override {
    completeWhen([this] {
      // Looked up at each check, since the context may change meanwhile. The field is "moduleName"
      // here, but "className" in ModuleMethod.
      Component* module = ByName::findModuleByName(text("moduleName"));
      return module && ByName::member(*module, _entry).toBool().value();
    });
  }
};

// The strings are the names of the steps in scripts, and do not depend on those of the types.
const TutorialStep::Kinds callingSteps{
    {"Call Static Method", TutorialStep::New<CallStaticMethod>},
    {"Call Component Method", TutorialStep::New<CallComponentMethod>},
    {"Set Static Variable", TutorialStep::New<SetStaticVariable>},
    {"Goto", TutorialStep::New<Goto>},
    {"Module Method", TutorialStep::New<ModuleMethod>},
    {"Wait For Bool Component", TutorialStep::New<WaitForBoolComponent>},
    {"Wait For Bool", TutorialStep::New<WaitForBool>},
};
}  // namespace
