/*
 * Loads the backdrop of a match together with the nodes that hold board, tiles and racks, and fits
 * the picture to the view each time cover() is called with new half extents.
 */
#include "match_screen/assembly/SharedBackground.h"

#include <algorithm>

#include "core/assets/FactoryHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/ui/SpriteRenderer.h"

void SharedBackground::describe(Class<SharedBackground>& c) {
  c.field("_gameboardHolder", &SharedBackground::_gameboardHolder);
  c.field("_worldHolder", &SharedBackground::_worldHolder);
  c.field("_playerAreaHolder", &SharedBackground::_playerAreaHolder);
  c.field("_opponentAreaHolder", &SharedBackground::_opponentAreaHolder);
  c.field("_art", &SharedBackground::_art).field("_offStage", &SharedBackground::_offStage);
}

Ref<SharedBackground> SharedBackground::Make() {
  return FactoryHelpers::create<SharedBackground>("shared/sharedBackground");
}

std::string SharedBackground::InLayout(const std::string& path) {
  return SettingHelpers::settingInt(Setting::RacksSwapped) == 1 ? path + "Swap" : path;
}

void SharedBackground::cover(Vector halfView) {
  constexpr float leastScale = 1.146f, roomToShake = 0.25f, horizon = -4.8f;
  constexpr float roomToTour = 1.25f;  // the camera follows a splendid word, tilted
  const Rect art = _art->need<SpriteRenderer>().sprite()->bounds();
  const float tall = std::max(leastScale, (halfView.y + roomToShake) / art.top());
  // The larger scale wins, so the picture fills the view both ways. With tall = 1.2 and scale =
  // 1.5 it is moved up by 1.44, and its height of -4.8 lies at -7.2 + 1.44 = -5.76, just where a
  // scale of 1.2 would have put it.
  const float scale = std::max(tall, (halfView.x + roomToTour) / art.right());
  _art->setScale(scale);
  // In a wide window it grows about its horizon, so that the hills stay behind the rack.
  _art->setPosition({0, (tall - scale) * horizon});
  _offStage->setPosition({halfView.x, 0});
}
