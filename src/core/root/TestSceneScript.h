#pragma once
#include "engine/scene/Component.h"

// For trying out a view: shows the introduction of a match, without a match.
class TestSceneScript : public Component {
  DESCRIBED(TestSceneScript, Component)
 public:
  void start() override;
};
