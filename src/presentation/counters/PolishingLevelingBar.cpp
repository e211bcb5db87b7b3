/*
 * Shows experience as a bar, a label and a level, with the thresholds read from a type table.
 * setXP() shows an amount at once, while tweenTo() hands it to the BarTween, which fills the bar
 * level by level and ends in setXP() again. Amount and level can each come from an OstrandML;
 * where one supplies the level, its progress replaces the level worked out from the table in the
 * level text and in setXP(). _xp holds the amount last shown and is where the next tween starts.
 */
#include "presentation/counters/PolishingLevelingBar.h"

#include <algorithm>
#include <cmath>

#include "base/Numbers.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"

using Bar = PolishingLevelingBar;
using Display = Bar::InternalDisplay;
static Enumeration<Display> displays{{"Detailed", Display::Detailed},
                                     {"Percent", Display::Percent},
                                     {"Currency", Display::Currency}};

void Bar::describe(Class<Bar>& c) {
  c.field("_typeTableName", &Bar::_typeTableName)
      .field("_typeTableXPColumn", &Bar::_typeTableXPColumn);
  c.field("_typeTableLevelColumn", &Bar::_typeTableLevelColumn)
      .field("_internalTextPro", &Bar::_internalTextPro);
  c.field("_internalDisplay", &Bar::_internalDisplay).field("_levelTextPro", &Bar::_levelTextPro);
  c.field("_foreground", &Bar::_foreground).field("_ostrandMLProgress", &Bar::_ostrandMLProgress);
  c.field("_tweenSpeed", &Bar::_tweenSpeed)
      .field("_ostrandMLCurrentLevel", &Bar::_ostrandMLCurrentLevel);
  c.operation("setXP", &Bar::setXP).operation("tweenTo", &Bar::tweenTo);
}

Bar::PolishingLevelingBar() : _barTween(std::make_shared<BarTween>(*this)) {
  _barTween->onLevelChange.listen(this, [this](int level) { showLevel(level); });
}

void Bar::create() {
  // Set up before the experience, because setXP() at the end of this method already reads
  // _omlLevel.
  if (!_ostrandMLCurrentLevel.ml.empty()) {
    _omlLevel = _ostrandMLCurrentLevel.render();
    _omlLevel->activateEvents();
    // The 0 is never shown: with _omlLevel set, showLevel() takes its number from there.
    _omlLevel->onProgress.listen(this, [this](OstrandML&) { showLevel(0); });
  }
  // Without a source for the experience the bar waits for a call of setXP() or tweenTo().
  if (_ostrandMLProgress.ml.empty()) return;
  _oml = _ostrandMLProgress.render();
  _oml->activateEvents();
  _oml->onProgress.listen(this, [this](OstrandML& xp) { tweenTo(int(xp.progress())); });
  setXP(int(_oml->progress()));
}

void Bar::destroyed() {
  if (_oml) _oml->dispose();
  if (_omlLevel) _omlLevel->dispose();
  _barTween->dispose();
}

void Bar::tweenTo(int xp) { _barTween->run(_xp, xp); }

// --- The table of levels ---

Held<TypeTable> Bar::levels() const { return TypeSelect::Select(_typeTableName); }
int Bar::maxLevel() const { return int(levels()->max(_typeTableLevelColumn)); }

Held<TypeRow> Bar::rowOf(int xp) const {
  TypeRow* found = nullptr;
  // Takes the highest id among the rows already reached, so the order of the rows does not matter.
  // With thresholds 0, 100 and 300 for ids 1 to 3, 150 gives row 2. Below the first threshold
  // there is no row.
  for (TypeRow& row : levels())
    if (row.getInt(_typeTableXPColumn) <= xp && (!found || row.id() > found->id())) found = &row;
  return found ? found->shared_from_this() : nullptr;
}

int Bar::levelOf(int xp) const {
  auto row = rowOf(xp);
  return row ? row->getInt(_typeTableLevelColumn) : 0;
}

std::optional<int> Bar::levelMinXP(int id) const {
  // Looks up by row id, yet setXP() and the tween pass level numbers, so in the table the two have
  // to match.
  auto row = levels()->row(id);
  return row ? std::optional(row->getInt(_typeTableXPColumn)) : std::nullopt;
}

std::optional<int> Bar::nextLevelXP(int xp) const {
  auto row = levels()->where(_typeTableLevelColumn, "=", levelOf(xp))->first();
  return row ? levelMinXP(row->id() + 1) : std::nullopt;
}

static float share(int xp, int from, int to) {
  // Two equal thresholds count as filled, which also avoids a division by zero.
  return to == from ? 1 : std::clamp(float(xp - from) / float(to - from), 0.0f, 1.0f);
}

float Bar::progressOf(int xp) const {
  auto row = rowOf(xp);
  // Below the first row the bar fills from 0 towards the threshold of row 1: if that is 100, then
  // 40 gives 0.4.
  if (!row) return share(xp, 0, levelMinXP(1).value_or(1));
  auto next = levelMinXP(row->id() + 1);
  // With thresholds 100 and 300, 150 gives 50 / 200 = 0.25. The last row has no next one and
  // counts as full.
  return next ? share(xp, row->getInt(_typeTableXPColumn), *next) : 1;
}

// --- Showing ---

// The experience is money spent.
static std::string dollars(int cents) { return "$" + Numbers::Fixed(cents / 100.0, 2); }

void Bar::setXP(int xp) {
  _xp = xp;
  showLevel(level());
  std::optional<int> needed;  // for the next level
  // The level from outside decides which thresholds apply, even if the experience is already past
  // them: on level 1, from 0 to 100, an amount of 150 is clamped to a full bar.
  if (_omlLevel) {
    const int level = int(_omlLevel->progress());
    const auto from = levelMinXP(level);
    needed = levelMinXP(level + 1);
    _foreground->setFill(from && needed ? share(xp, *from, *needed) : 1);
  } else {
    needed = nextLevelXP(xp);
    _foreground->setFill(progressOf(xp));
  }
  if (needed) return show(xp, *needed);
  if (!_internalTextPro) return;  // and on the last level there is nothing to come
  _internalTextPro->setText(_internalDisplay == Display::Detailed  ? std::to_string(xp)
                            : _internalDisplay == Display::Percent ? "100%"
                                                                   : dollars(xp));
}

void Bar::showLevel(int level) {
  if (!_levelTextPro) return;
  _levelTextPro->setText(_omlLevel ? Numbers::General(_omlLevel->progress())
                                   : Numbers::Grouped(level));
}

void Bar::show(int xp, int needed) {
  // Kept even without a label, so that a tween interrupted halfway is followed by one from the
  // amount reached.
  _xp = xp;
  if (!_internalTextPro) return;
  _internalTextPro->setText(
      _internalDisplay == Display::Detailed  ? std::to_string(xp) + "/" + std::to_string(needed)
      : _internalDisplay == Display::Percent ? Numbers::Fixed(progressOf(xp) * 100, 2) + "%"
                                             : dollars(xp) + "/" + dollars(needed));
}

// --- Moving ---

using BarTween = Bar::BarTween;

BarTween& BarTween::setOnComplete(std::function<void()> callback) {
  _callback = std::move(callback);
  return *this;
}

void BarTween::run(int xpStart, int xpEnd) {
  // Ends an earlier run first; its steps would otherwise go on changing the same bar and the same
  // level counters.
  _tween.stop();
  _bar.setXP(xpStart);
  _xpEnd = xpEnd;
  _levelCurrent = _bar.levelOf(xpStart);
  _levelEnd = _bar.levelOf(xpEnd);
  nextSegment();
}

void BarTween::play(float from, float to, std::function<void(double)> step,
                    void (BarTween::*then)()) {
  _tween = Tween::Number(from, to, _bar._tweenSpeed, std::move(step)).on(_bar);
  _tween.then([this, then] { (this->*then)(); });
}

void BarTween::nextSegment() {
  // Only for staying on the last level. A fall from there takes the normal way down below.
  if (_levelCurrent == _bar.maxLevel() && _levelEnd >= _levelCurrent) return fillLastLevel();
  const int from = _bar.levelMinXP(_levelCurrent).value_or(0);
  const auto next = _bar.levelMinXP(_levelCurrent + 1);
  // Turns the fill back into an amount: between 100 and 300, a fill of 0.25 is shown as 150.
  auto step = [this, from, next](double fill) {
    _bar._foreground->setFill(float(fill));
    if (next) _bar.show(int(std::floor(fill * (*next - from))) + from, *next);
  };
  step(_bar._foreground->fill());  // after a change of level the label follows at once
  const bool arrives = _levelCurrent == _levelEnd;
  // With thresholds 0, 100 and 300, a run from 50 to 150 fills from 0.5 to 1, changes the level,
  // then fills from 0 to 0.25. On the way down each level left behind empties to 0 first.
  const float fill = arrives ? _bar.progressOf(_xpEnd) : _levelEnd > _levelCurrent ? 1 : 0;
  play(_bar._foreground->fill(), fill, step, arrives ? &BarTween::finish : &BarTween::changeLevel);
}

// Nothing more to fill: only the label counts on.
void BarTween::fillLastLevel() {
  const int from = _bar.levelMinXP(_levelCurrent).value_or(0);
  _bar._foreground->setFill(1);
  auto step = [this, from](double part) {
    // Counts from the threshold of the last level: from 300 to 400, half the way shows 350.
    const int xp = int(std::floor(part * (_xpEnd - from))) + from;
    _bar.show(xp, xp);
  };
  play(0, 1, step, &BarTween::finish);
  _tween.ease(Ease::Linear);
}

void BarTween::changeLevel() {
  const bool climbs = _levelEnd > _levelCurrent;
  // The bar starts the new level at the end where it enters: empty when climbing, full when
  // falling.
  _bar._foreground->setFill(climbs ? 0 : 1);
  _levelCurrent += climbs ? 1 : -1;
  // The constructor has tied this to showLevel(), so the level text changes with each step and not
  // just at the end.
  onLevelChange(_levelCurrent);
  nextSegment();
}

void BarTween::finish() {
  // Sets the exact final amount, since the steps round down, and brings fill, label and level into
  // line before the callback runs.
  _bar.setXP(_xpEnd);
  if (_callback) _callback();
}
