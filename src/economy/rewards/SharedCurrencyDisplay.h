#pragma once
#include "engine/scene/Component.h"

class Image;
class PolishingTextTween;

// Counts one currency of the player. What flies to that currency lands on its picture.
class SharedCurrencyDisplay : public Component {
  DESCRIBED(SharedCurrencyDisplay, Component)
 public:
  static Ref<SharedCurrencyDisplay> Make(int currencyId);
  void make(int currencyId);

 private:
  Ref<Image> _image;
  Ref<PolishingTextTween> _text;
};
