#pragma once
#include <string>
#include <vector>

#include "engine/scene/Component.h"

// Notes of a template about its style. No code reads them.
class CSSObject : public Component {
  DESCRIBED(CSSObject, Component)
 public:
  std::vector<std::string> obhjectClasses;
  std::string objectCss;
};
