// Toggles and steppers, as the parts of the kit.
#include "base/Json.h"
#include "core/widgets/PlusMinusControl.h"
#include "core/widgets/ToggleStateGroup.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "support/Stage.h"

namespace {
TEST(ToggleStateGroup, KeepsOneOn) {
  Stage stage;
  Node& group = *Template::FromJson(*Json::Read(R"({
    "name": "group", "rect": {"size": [600, 100]}, "components": [{"type": "ToggleStateGroup", "_defaultToggle": "@b"}],
    "children": [{"use": "parts/toggleState", "name": "a", "rect": {"at": [-200, 0]}}, {"use": "parts/toggleState", "name": "b"}]})"),
                                    "group")
                     ->make(&stage.canvas());
  group.name = "group";
  auto* toggles = group.get<ToggleStateGroup>();
  std::string said;
  toggles->onToggleChanged.listen(nullptr, [&](ToggleStateButton* on) { said += on->node().name; });
  auto states = [&] {
    std::string all;
    for (auto* button : toggles->buttons()) all += button->toggleState() ? "1" : "0";
    return all;
  };
  // The default "@b" is not applied while the group is being made, so both buttons are still off
  // until the first frame.
  EXPECT_EQ(states(), "00");
  stage.frame();
  EXPECT_EQ(states(), "01");
  EXPECT_TRUE(group.find("b/StateOn")->shown() && !group.find("b/StateOff")->shown());
  stage.tap("group/a");
  stage.tap("group/a");
  EXPECT_EQ(states(), "10") << "tapping the chosen one changes nothing";
  toggles->setToggle("b");
  toggles->setToggle("nobody");
  // The default is reported as well, because the listener was added before the frame. That gives
  // b, a, b; the second tap on a and the unknown name add nothing.
  EXPECT_EQ(said, "bab");

  int events = 0;
  auto* button = group.find("b")->get<ToggleStateButton>();
  auto listening =
      button->onToggleStateChanged.add([&](bool on, ToggleStateButton*) { events += on; });
  // Writing the described field by name acts like a real change and is reported even though b is
  // on already.
  ToggleStateButton::Info().field("toggleState")->set(*button, true);
  button->toggleStateSilent(true);
  EXPECT_EQ(events, 1) << "also when it was on before, but never silently";
}

TEST(PlusMinusControl, KeepsItsLimits) {
  Stage stage;
  Template::FromJson(
      *Json::Read(
          R"({"use": "parts/stepper", "name": "stepper", "bind": {"value": 4, "max": 5000}})"),
      "stepper")
      ->make(&stage.canvas())
      ->name = "stepper";
  stage.frame();
  auto* stepper = stage.node("stepper").get<PlusMinusControl>();
  auto* field = stage.node("stepper/number").get<InputField>();
  std::string said;
  stepper->onValueChanged.listen(nullptr, [&](int value) { said += std::to_string(value) + " "; });
  EXPECT_EQ(field->text(), "4");
  stage.tap("stepper/plus");
  EXPECT_EQ(stepper->value(), 5);
  // Lowering the maximum below the current 5 pulls the value down to 3 at once.
  stepper->setMaxValue(3);
  EXPECT_FALSE(stage.node("stepper/plus").get<Button>()->interactable());
  stepper->tapPlusBig();
  // The tap on plus gives 5 and the two later calls leave two 3s, so a listener can hear the same
  // value again. The exchange also empties the record.
  EXPECT_EQ(std::exchange(said, ""), "5 3 3 ");

  // The checks come after the field has lost focus, when the typed text has been turned into a
  // value and written back.
  auto type = [&](const char* text) {
    field->focus();
    field->setText(text);
    field->blur();
  };
  stepper->setMaxValue(5000);
  // Cleared after the maximum is raised, so that whatever that call reports is not counted with
  // the typing.
  said = "";
  type("99999999999");
  // The typed number does not fit a 32 bit int, yet it must end at the maximum and not wrap round.
  // The field shows it with a thousands separator, which the next typing proves can be read back.
  EXPECT_EQ(field->text(), "5,000");
  type("1,200");
  EXPECT_EQ(stepper->value(), 1200);
  type("abc");
  EXPECT_EQ(field->text(), "1,200");
  EXPECT_EQ(said, "5000 5000 1200 1200 ");

  stepper->setMaxValue(2147483647);
  stepper->setValue(2147483640);
  // The value is 7 below the largest int, so a step bigger than 7 must be limited without
  // overflowing.
  stepper->tapPlusBig();
  EXPECT_EQ(stepper->value(), 2147483647);

  PlusMinusControl::Info().field("maxValue")->set(*stepper, 7);
  // Setting the described field must limit the value as setMaxValue does: 2147483647 becomes 7.
  EXPECT_EQ(stepper->value(), 7);
}
}  // namespace
