#pragma once
#include <limits>

#include "engine/scene/Component.h"

class Button;
class InputField;
class PolishingTextTween;

// A number with buttons that step it and a field to type it. Counter and field are found below its
// node.
class PlusMinusControl : public Component {
  DESCRIBED(PlusMinusControl, Component)
 public:
  Event<int> onValueChanged;  // after every attempt, also when a limit kept the value
  int incrementSmall = 1, incrementBig = 10;

  int value() const { return _value; }
  void setValue(int64_t value);  // kept between the limits
  void setMinValue(int limit);
  void setMaxValue(int limit);

  void tapMinusBig() { setValue(int64_t(_value) - incrementBig); }
  void tapMinusSmall() { setValue(int64_t(_value) - incrementSmall); }
  void tapPlusSmall() { setValue(int64_t(_value) + incrementSmall); }
  void tapPlusBig() { setValue(int64_t(_value) + incrementBig); }
  void onTextEdited(const std::string& s);  // reads the field
  void valueWasupdated();                   // shows the value
  void setActiveState(bool state);          // whether the player can change it

  void create() override;

 private:
  void updateButtons();

  int _value = 0, _minValue = 0, _maxValue = std::numeric_limits<int>::max();
  Ref<Button> _buttonMinusBig, _buttonMinusSmall, _buttonPlusSmall, _buttonPlusBig;
  Ref<PolishingTextTween> _p;
  Ref<InputField> _input;
};
