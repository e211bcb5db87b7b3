/*
 * Dims the screen, lets the tiles in the lower player's hand pulse once, and destroys its own
 * node. start collects the tiles and builds one sequence in which toOverlay and toStandard frame
 * the pulsing, so the tiles are on the overlay layer only between the two fades. Both walk over
 * _targets, which is filled once: a tile drawn later takes no part.
 */
#include "match_screen/racks/SharedFocusMyTiles.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CameraFinder.h"
#include "core/canvas/TransformExtensions.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"
#include "match/board/Tile.h"
#include "match/players/LocalPlayerManager.h"
#include "match_screen/board/SharedTile.h"

void SharedFocusMyTiles::describe(Class<SharedFocusMyTiles>&) {}

Ref<SharedFocusMyTiles> SharedFocusMyTiles::Make() {
  return FactoryHelpers::create<SharedFocusMyTiles>("shared/sharedFocusMyTiles");
}

void SharedFocusMyTiles::start() {
  for (const Tile* tile : Context::Get<LocalPlayerManager>()->lowerPlayer().tilesInHand())
    if (tile->visual) _targets.push_back(tile->visual->node());
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);

  Sequence wave, swell, settle;
  float begin = 0;
  for (const Ref<Node>& tile : _targets) {
    // The tiles start 0.1 seconds apart and take 0.4 each, so neighbours overlap. With 7 tiles the
    // last starts at 0.6 and the wave ends at 1.0.
    wave.insert(begin, Tween::Scale(tile, 1.2f, 0.2f))
        .insert(begin + 0.2f, Tween::Scale(tile, 1, 0.2f));
    swell.join(Tween::Scale(tile, 1.1f, 0.15f));
    settle.join(Tween::Scale(tile, 1, 0.15f));
    begin += 0.1f;
  }
  Ref<Image> dimmer = node().get<Image>();
  Sequence()
      .append(Tween::Fade(dimmer, 0.75f, 0.25f))
      .call(later(this, [this] { toOverlay(); }))
      .append(wave)
      .append(swell.wait(0.15f))
      .append(settle.wait(0.1f))
      .call(later(this, [this] { toStandard(); }))
      .append(Tween::Fade(dimmer, 0, 0.25f))
      .then(later(this, [this] { destroy(node()); }));
}

// Lets the camera that draws over the interface see what the main one sees, and nothing but the
// tiles.
void SharedFocusMyTiles::toOverlay() {
  CameraFinder::Overlay()->orthographic = true;
  CameraFinder::Overlay()->size = CameraFinder::Main()->size;
  for (const Ref<Node>& tile : _targets) tile->setLayer(CameraFinder::OverlayLayer);
}

void SharedFocusMyTiles::toStandard() {
  CameraFinder::Overlay()->orthographic = false;
  // The former layer is not remembered: every tile goes to layer 0.
  for (const Ref<Node>& tile : _targets) tile->setLayer(0);
}
