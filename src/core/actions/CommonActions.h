#pragma once
#include <string>

#include "engine/scene/Component.h"

// Small actions for the events of templates: "CommonActions.PlaySound(\"sfxTap\")".
class CommonActions : public Component {
  DESCRIBED(CommonActions, Component)
 public:
  static void UseBonusCode(const std::string& code);
  static void PlaySound(const std::string& sound);
  // Finds shown nodes only.
  static void SetObjectActive(const std::string& targetName, bool active);
};
