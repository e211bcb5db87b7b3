#pragma once
#include "engine/scene/Component.h"

class SharedAvatar;

// The player's picture and purse at the head of the main screen, with the ways to the inbox and the
// settings.
class SharedMetaTopBar : public Component {
  DESCRIBED(SharedMetaTopBar, Component)
 public:
  static Ref<SharedMetaTopBar> Make();

  void tapHamburger();
  void tapMessages();
  // To the shelf of the shop that sells it.
  void tapCurrency1();  // coins
  void tapCurrency2();  // gems
  void tapCurrency3();  // hints

  void start() override;

 private:
  Ref<SharedAvatar> _avatar;
};
