/*
 * Works out what a clip shows at a given second and sets it on a node. show() treats each kind of
 * key separately and skips those without keys, while valueAt() finds the two neighbouring keys and
 * blends them. Nothing is remembered between calls, so time may also jump backwards. Keys must be
 * sorted by time, because the search stops at the first later one.
 */
#include "engine/effects/AnimationClip.h"

#include <algorithm>

#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/SpriteRenderer.h"

void AnimationClip::describe(Class<AnimationClip>& c) {
  c.field("name", &AnimationClip::name)
      .field("length", &AnimationClip::length)
      .field("loops", &AnimationClip::loops);
  c.field("position", &AnimationClip::position).field("angles", &AnimationClip::angles);
  c.field("scale", &AnimationClip::scale).field("alpha", &AnimationClip::alpha);
  c.field("sprite", &AnimationClip::sprite).field("sprites", &AnimationClip::sprites);
}

// The number at that place of the keys, between the key before and the one after that time. It is 0
// where a key is too short.
static float valueAt(const AnimationClip::Keys& keys, float seconds, size_t place) {
  using Key = std::vector<float>;
  auto number = [](const Key& key, size_t i) { return i < key.size() ? key[i] : 0; };
  auto isLater = [&](const Key& key) { return number(key, 0) > seconds; };
  auto after = std::find_if(keys.begin(), keys.end(), isLater);
  // Before the first key its value holds, and after the last key that one's does. The keys must
  // not be empty, which show() checks before calling.
  if (after == keys.begin()) return number(*after, place);
  auto before = after - 1;
  if (after == keys.end()) return number(*before, place);
  const float begin = number(*before, 0), end = number(*after, 0);
  const float from = number(*before, place), to = number(*after, place);
  // Keys [1, 10] and [3, 30] give 10 + 20 * 0.5 / 2 = 15 at 1.5 seconds. The divisor is above
  // zero, since the earlier key is not later than `seconds` and the other one is.
  return from + (to - from) * (seconds - begin) / (end - begin);
}

static Vector vectorAt(const AnimationClip::Keys& keys, float seconds) {
  return {valueAt(keys, seconds, 1), valueAt(keys, seconds, 2), valueAt(keys, seconds, 3)};
}

void AnimationClip::show(Node& node, float seconds) const {
  if (!position.empty()) node.setPosition(vectorAt(position, seconds));
  if (!angles.empty()) node.setAngles(vectorAt(angles, seconds));
  if (!scale.empty()) node.setScale(vectorAt(scale, seconds));
  if (!alpha.empty()) {
    // A group takes precedence; the node's own graphic is changed only when there is none.
    if (auto* group = node.get<Group>())
      group->alpha = valueAt(alpha, seconds, 1);
    else if (auto* graphic = node.get<Graphic>())
      graphic->setAlpha(valueAt(alpha, seconds, 1));
  }
  if (sprite.empty() || sprites.empty()) return;
  // The place is cut down, not rounded, so 1.9 still shows sprite 1. Negative places show the
  // first sprite and those past the end the last.
  size_t shown = size_t(std::max(0.0f, valueAt(sprite, seconds, 1)));
  const auto& picture = sprites[std::min(shown, sprites.size() - 1)];
  if (auto* image = node.get<Image>())
    image->setSprite(picture);
  else if (auto* renderer = node.get<SpriteRenderer>())
    renderer->setSprite(picture);
}
