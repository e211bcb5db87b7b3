#pragma once
#include <string>

#include "engine/scene/Node.h"

// On the picture of a flat model, such as a trophy or a gift. While the model around it turns about
// its upright axis, the picture narrows and turns over, but is never seen from its edge.
class CutOut : public Component {
  DESCRIBED(CutOut, Component)
 public:
  // A model at scale 0 on a spot of a view, whose scale makes reference units of the model's units.
  static Ref<Node> Place(const std::string& model, Node& spot);
  static void TurnForEver(Ref<Node> model, float secondsPerTurn);

  void frame() override;
};
