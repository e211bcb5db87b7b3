/*
 * Feeds an expression's progress to a counting text and fades the panel in or out when the value
 * leaves or reaches zero.
 */
#include "presentation/counters/PolishingMLCounter.h"

#include "engine/names/Class.h"
#include "engine/ui/Group.h"
#include "presentation/counters/PolishingTextTween.h"

void PolishingMLCounter::describe(Class<PolishingMLCounter>& c) {
  c.field("oml", &PolishingMLCounter::oml).field("_container", &PolishingMLCounter::_container);
  c.field("_text", &PolishingMLCounter::_text);
}

void PolishingMLCounter::create() {
  _oml = OstrandML::Make(oml);
  // This uses up the jump of the first value, so the refresh below already counts up from 0.
  _text->setValue(0, PolishingTextTween::AnimationMode::Never);
  _container->alpha = 0;
  _visible = false;
  refresh();
  _oml->activateEvents();
  _oml->onProgress.listen(this, [this](OstrandML&) { refresh(); });
}

void PolishingMLCounter::destroyed() {
  if (_oml) _oml->dispose();
}

void PolishingMLCounter::refresh() {
  const double value = _oml->progress();
  _text->setValue(value);
  // A visible panel changes at exactly 0, a hidden one above 0, so a negative value leaves either
  // as it is.
  if (_visible ? value != 0 : value <= 0) return;
  _visible = !_visible;
  Tween::Fade(_container, _visible ? 1 : 0, 0.25f);
}
