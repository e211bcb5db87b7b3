/*
 * Scales a node until it covers the outermost canvas around it, and shifts it to make up for
 * uneven margins. start() does the first fit if _fixOnStart is set; frame() repeats it when the
 * canvas size or the shift differs from the last fit. Until a fit has happened _covered is zero
 * and frame() does nothing.
 */
#include "core/canvas/ImageFullscreener.h"

#include <algorithm>

#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Layout.h"

void ImageFullscreener::describe(Class<ImageFullscreener>& c) {
  c.field("_referenceImage", &ImageFullscreener::_referenceImage);
  c.field("_useRectDimensions", &ImageFullscreener::_useRectDimensions);
  c.field("_perserveAspect", &ImageFullscreener::_perserveAspect);
  c.field("_onlyEnlarges", &ImageFullscreener::_onlyEnlarges);
  c.field("_fixOnStart", &ImageFullscreener::_fixOnStart)
      .operation("fixTheSize", &ImageFullscreener::fixTheSize);
}

// A canvas below another lies within the margins.
static const Node& screenAround(const Node& node) {
  const Canvas* canvas = Canvas::Of(node);
  return canvas->nested() ? screenAround(*canvas->node().parent()) : canvas->node();
}

// Each fit adds its shift to this place; added to the current one, the shifts would pile up.
void ImageFullscreener::create() { _place = node().anchored(); }

void ImageFullscreener::start() {
  if (_fixOnStart) fixTheSize();
}

void ImageFullscreener::frame() {
  if (_covered == Vector()) return;
  // The margins may come later than the size.
  if (_covered != screenAround(node()).sizeDelta() || _inset != inset()) fixTheSize();
}

Vector ImageFullscreener::size() const {
  const Image* image = _referenceImage ? _referenceImage.get() : node().get<Image>();
  // The node's own size counts when there is no sprite, or when _useRectDimensions is set without
  // _perserveAspect.
  bool fromPicture = image && image->sprite() && (_perserveAspect || !_useRectDimensions);
  return fromPicture ? image->sprite()->nativeSize() : node().sizeDelta();
}

Vector ImageFullscreener::inset() const {
  const auto* row = screenAround(node()).get<Row>();
  if (!row) return {};
  const auto& margins = row->padding();
  const Vector pivot = node().pivot();
  // With the pivot at 0.5, a left margin of 40 and none on the right, x is -20: the container's
  // middle lies 20 too far right.
  return {pivot.x * margins.right - (1 - pivot.x) * margins.left,
          pivot.y * margins.top - (1 - pivot.y) * margins.bottom};
}

void ImageFullscreener::fixTheSize() {
  const Vector whole = _covered = screenAround(node()).sizeDelta(), own = size();
  // The larger ratio covers both axes: 400 by 300 on 1200 by 600 gives 3 and 2, hence 1200 by 900.
  // With _onlyEnlarges the factor never falls below 1.
  node().setSizeDelta(own *
                      std::max({whole.x / own.x, whole.y / own.y, _onlyEnlarges ? 1.0f : 0.0f}));
  _inset = inset();
  if (screenAround(node()).get<Row>()) node().setAnchored(_place + _inset);
}
