#pragma once
#include "engine/scene/Component.h"

class Text;

// A badge with the number of things that the shop gives for an advertisement right now; hidden when
// there are none.
class AvailableAdsCounter : public Component {
  DESCRIBED(AvailableAdsCounter, Component)
 public:
  void create() override;

 private:
  void adsLoaded();
  void checkAvailability();

  Ref<Text> _countDisplay;
};
