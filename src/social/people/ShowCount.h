#pragma once
#include "engine/scene/Node.h"
#include "engine/ui/Text.h"

// A badge shows while there is something to count.
inline void showCount(Node& badge, int count) {
  badge.below<Text>()->setText(std::to_string(count));
  badge.show(count > 0);
}
