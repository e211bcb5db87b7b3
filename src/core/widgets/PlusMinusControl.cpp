/*
 * Keeps a number between two limits and shows it through a counter and buttons. Steps, typed
 * numbers and changed limits all go through setValue, which clamps, raises onValueChanged and then
 * refreshes the display. Only create shows the value without raising the event.
 */
#include "core/widgets/PlusMinusControl.h"

#include <algorithm>

#include "base/Numbers.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "presentation/counters/PolishingTextTween.h"

void PlusMinusControl::describe(Class<PlusMinusControl>& c) {
  using P = PlusMinusControl;
  c.field("_value", &P::_value).field("_minValue", &P::_minValue).field("_maxValue", &P::_maxValue);
  c.property("value", &P::_value, &P::setValue);
  c.property("minValue", &P::_minValue, &P::setMinValue)
      .property("maxValue", &P::_maxValue, &P::setMaxValue);
  c.field("_incrementSmall", &P::incrementSmall).field("_incrementBig", &P::incrementBig);
  c.field("_buttonMinusBig", &P::_buttonMinusBig).field("_buttonMinusSmall", &P::_buttonMinusSmall);
  c.field("_buttonPlusSmall", &P::_buttonPlusSmall).field("_buttonPlusBig", &P::_buttonPlusBig);
  c.operation("tapMinusBig", &P::tapMinusBig).operation("tapMinusSmall", &P::tapMinusSmall);
  c.operation("tapPlusSmall", &P::tapPlusSmall).operation("tapPlusBig", &P::tapPlusBig);
  c.operation("onTextEdited", &P::onTextEdited).event("onValueChanged", &P::onValueChanged);
}

void PlusMinusControl::create() {
  _p = node().below<PolishingTextTween>();
  _input = node().below<InputField>();
  valueWasupdated();
}

void PlusMinusControl::setValue(int64_t value) {
  // Steps arrive as 64-bit numbers, so 2147483647 + 10 is cut to the maximum instead of
  // overflowing. std::clamp needs an upper bound not below the lower one: with limits 5 and 3 the
  // upper bound becomes 5, and so does the value.
  _value = int(std::clamp<int64_t>(value, _minValue, std::max(_minValue, _maxValue)));
  onValueChanged(_value);
  valueWasupdated();
}
void PlusMinusControl::setMinValue(int limit) {
  _minValue = limit;
  // Clamps the present value again: a new minimum of 5 lifts a value of 2 to 5.
  setValue(_value);
}
void PlusMinusControl::setMaxValue(int limit) {
  _maxValue = limit;
  setValue(_value);
}

void PlusMinusControl::valueWasupdated() {
  if (_p) _p->setValue(_value);
  updateButtons();
}

void PlusMinusControl::updateButtons() {
  // A big step stays possible while any room is left: from 3, with minimum 0 and a step of 10, it
  // lands on 0.
  for (const Ref<Button>& minus : {_buttonMinusBig, _buttonMinusSmall})
    if (minus) minus->setInteractable(_minValue < _value);
  for (const Ref<Button>& plus : {_buttonPlusSmall, _buttonPlusBig})
    if (plus) plus->setInteractable(_value < _maxValue);
}

void PlusMinusControl::setActiveState(bool state) {
  for (const Ref<Button>& button :
       {_buttonMinusBig, _buttonMinusSmall, _buttonPlusSmall, _buttonPlusBig})
    if (button) button->node().show(state);
  if (_input) _input->editable = state;
}

void PlusMinusControl::onTextEdited(const std::string&) {
  const std::string typed = Numbers::Ungrouped(_input->text());
  // Empty or unreadable text yields no number; the field then gets the current value back, in the
  // counter's format.
  auto number = typed.empty() ? std::nullopt : Value(typed).toLong();
  if (!number) return _input->setText(_p->format(_value));
  setValue(*number);
  _p->setValue(_value, PolishingTextTween::AnimationMode::Never);
  onValueChanged(_value);
  updateButtons();
}
