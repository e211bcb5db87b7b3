/*
 * Counts a number towards each value it is given and writes it, formatted, to a text or an input
 * field. Values come from setValue() or from an expression followed through setOml(), which ends
 * in setValue() as well. Every step of a count stores the number in _value and calls update(),
 * which formats it with the offset, writes it and, if asked to, fades the panel above. _counts
 * tells the latest count from older ones that still run.
 */
#include "presentation/counters/PolishingTextTween.h"

#include "base/Log.h"
#include "base/Numbers.h"
#include "core/helpers/FormatHelpers.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Group.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Text.h"
#include "presentation/counters/Uncollected.h"

using Mode = PolishingTextTween::AnimationMode;
static Enumeration<Mode> modes{
    {"Default", Mode::Default}, {"Never", Mode::Never}, {"Always", Mode::Always}};

void PolishingTextTween::describe(Class<PolishingTextTween>& c) {
  using T = PolishingTextTween;
  c.field("_text", &T::_text)
      .field("_tweenFirst", &T::_tweenFirst)
      .field("_duration", &T::_duration);
  c.field("_ease", &T::_ease).field("_decimalPlaces", &T::_decimalPlaces);
  c.field("_thousandSeparator", &T::_thousandSeparator)
      .field("_numberToHuman", &T::_numberToHuman)
      .field("_brief", &T::_brief)
      .field("_most", &T::_most);
  c.field("_prefix", &T::_prefix)
      .field("_suffix", &T::_suffix)
      .field("_ostrandMLSource", &T::_ostrandMLSource);
  c.field("_omlListenForChanges", &T::_omlListenForChanges)
      .field("_hideCanvasGroupIfZero", &T::_hideCanvasGroupIfZero);
  c.field("_offset", &T::_offset).operation("setValue", &T::count);
  c.operation("setText", &T::setText).operation("setMLSource", &T::setMLSource);
  c.operation("omlAutoUpdateOn", &T::omlAutoUpdateOn)
      .operation("omlAutoUpdateOff", &T::omlAutoUpdateOff);
}

void PolishingTextTween::start() {
  // The flag has to agree with the alpha set here, or fadePanel() would take the panel for visible
  // and not fade it in. A negative number starts hidden too, unlike later on.
  if (_hideCanvasGroupIfZero && !(_value + _offset > 0)) {
    _hiddenCanvasGroup = true;
    if (auto* panel = node().above<Group>()) panel->alpha = 0;
  }
  if (!_ostrandMLSource.ml.empty()) setOml(_ostrandMLSource.render());
}

// The panel does not appear while this is hidden.
void PolishingTextTween::shown() { update(); }

void PolishingTextTween::destroyed() {
  _destroyed = true;
  if (_oml) _oml->dispose();
}

Tween PolishingTextTween::setValue(double value, AnimationMode mode,
                                   std::function<void()> callback) {
  if (_destroyed) {
    Log::Warning("Set value called on a destroyed Polishing Text Tween!");
    return {};
  }
  // A jump takes a number as well, so a count still under way can't write over it.
  const int count = ++_counts;
  const bool first = !std::exchange(_firstSet, true);
  // With Default the first value jumps unless _tweenFirst is set; Always counts even then.
  if (mode == AnimationMode::Never || (mode == AnimationMode::Default && first && !_tweenFirst)) {
    _value = value;
    update();
    if (callback) callback();
    return _tween;
  }
  // An overtaken count is not stopped but merely loses its right to write, so that it still gets
  // to its callback.
  auto step = [this, count](double now) {
    if (count != _counts) return;
    _value = now;
    update();
  };
  // The start is the number on display: a count from 0 to 100 that is overtaken at 40 by a value
  // of 10 goes from 40 down to 10.
  _tween =
      Tween::Number(_value, value, _duration, step).ease(_ease).on(this).then(std::move(callback));
  return _tween;
}

void PolishingTextTween::setDuration(float seconds) {
  _duration = seconds;
  update();
}

void PolishingTextTween::setOffset(float offset) {
  _offset = offset;
  update();
}

void PolishingTextTween::setText(std::string prefix, std::string suffix) {
  _prefix = std::move(prefix);
  _suffix = std::move(suffix);
}

void PolishingTextTween::setMLSource(std::string text) { _ostrandMLSource.ml = std::move(text); }

void PolishingTextTween::setOml(Held<OstrandML> oml) {
  // The counter owns the expression it follows, so the former one is disposed of before it is
  // replaced.
  if (_oml) _oml->dispose();
  _oml = std::move(oml);
  if (!_oml) return;
  _oml->activateEvents();
  const auto follow = [this] {
    if (_omlListenForChanges) countOml();
  };
  _omlProgress = _oml->onProgress.add(this, [follow](OstrandML&) { follow(); });
  // Collecting a reward changes the number without any progress in the expression, hence the
  // second subscription.
  _collected = Uncollected::OnChange->add(this, follow);
  // The first value is taken even while automatic updates are off.
  countOml();
}

// What a dialog still holds has not come to the player yet.
void PolishingTextTween::countOml() { setValue(_oml->progress() - Uncollected::In(*_oml)); }

void PolishingTextTween::omlAutoUpdateOn() {
  // Changes that came while this was off were dropped, so the number has to catch up now.
  _omlListenForChanges = true;
  if (_oml) countOml();
}

std::string PolishingTextTween::format(double value) const {
  // The cap goes before the other formats and leaves out prefix and suffix: with _most at 99, 120
  // gives "99+" while 99 is formatted below. A cap of 0 means none.
  if (_most > 0 && value > _most) return Numbers::Grouped(_most) + "+";
  // If several formats are switched on, the order here decides: human, brief, grouped, plain. The
  // decimal places count for the last two.
  if (_numberToHuman) {
    using Format = FormatHelpers::NumberToHumanFormat;
    return _prefix + FormatHelpers::NumberToHuman(Numbers::Fixed(value), Format::Condensed) +
           _suffix;
  }
  if (_brief) return _prefix + Numbers::Brief(value) + _suffix;
  if (_thousandSeparator) return _prefix + Numbers::Grouped(value, _decimalPlaces) + _suffix;
  return _prefix + Numbers::Pointed(Numbers::Fixed(value, _decimalPlaces)) + _suffix;
}

void PolishingTextTween::update() {
  if (_destroyed) return;
  // Text and panel both go by the sum: a value of -5 with an offset of 5 shows 0 and hides the
  // panel.
  const double shown = _value + _offset;
  write(format(shown));
  if (_hideCanvasGroupIfZero) fadePanel(shown);
}

void PolishingTextTween::write(const std::string& text) {
  if (!_text) _text = node().get<Text>();
  if (_text)
    _text->setText(text);
  else if (auto* field = node().get<InputField>())
    field->setText(text);
}

// A number below zero leaves the panel as it is.
void PolishingTextTween::fadePanel(double shown) {
  const bool hide = shown == 0;
  // The flag lets one fade start per change, not one per step of a count. While the node is
  // hidden, a fade-in returns before the flag changes, so that shown() can try again.
  if ((!hide && shown <= 0) || hide == _hiddenCanvasGroup || (!hide && !node().shown())) return;
  _hiddenCanvasGroup = hide;
  if (auto* panel = node().above<Group>()) Tween::Fade(panel, hide ? 0 : 1, 0.25f);
}
