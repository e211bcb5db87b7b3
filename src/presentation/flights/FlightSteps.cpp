/*
 * Supplies tween pieces for flight paths: curve() runs two axis moves side by side with separate
 * eases, and fadeOut() tries the image first, then the group.
 */
#include "presentation/flights/FlightSteps.h"

#include "engine/scene/Node.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"

Sequence FlightSteps::curve(Sequence s, Ref<Node> art, Vector to, float seconds, Ease x, Ease y) {
  return s.append(Tween::MoveX(art, to.x, seconds).ease(x))
      .join(Tween::MoveY(art, to.y, seconds).ease(y));
}

Tween FlightSteps::fadeOut(Ref<Node> art, float seconds) {
  if (auto* image = art->get<Image>()) return Tween::Fade(image, 0, seconds).ease(Ease::Linear);
  if (auto* group = art->get<Group>()) return Tween::Fade(group, 0, seconds).ease(Ease::Linear);
  return {};
}
