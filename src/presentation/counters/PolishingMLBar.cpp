/*
 * Shows how far an expression has come as a fill and a label, and switches between two states as
 * the goal is met or lost. create() builds the expression, subscribes to it, then draws the first
 * picture without a tween. Later progress arrives through progressed(), which tweens the fill and
 * rewrites the label. The expression belongs to the bar, so destroyed() disposes of it.
 */
#include "presentation/counters/PolishingMLBar.h"

#include "base/Numbers.h"
#include "core/helpers/SettingHelpers.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"

using MLBar = PolishingMLBar;
static Enumeration<MLBar::OMLSource> sources{{"String", MLBar::OMLSource::String},
                                             {"Settings", MLBar::OMLSource::Settings}};

struct MLBar::StateFull : MonoState {};
struct MLBar::StateNotFull : MonoState {};

void MLBar::describe(Class<MLBar>& c) {
  c.field("_omlSource", &MLBar::_omlSource).field("_omlString", &MLBar::_omlString);
  c.field("_settingTypeId", &MLBar::_settingTypeId)
      .field("_text", &MLBar::_text)
      .field("_inPercent", &MLBar::_inPercent);
  c.field("_foreground", &MLBar::_foreground).states<StateFull, StateNotFull>();
}

void MLBar::create() {
  const bool fromSettings = _omlSource == OMLSource::Settings;
  _oml = fromSettings ? OstrandML::Make(SettingHelpers::settingString(_settingTypeId))
                      : _omlString.render();
  _oml->activateEvents();
  _oml->onProgress.listen(this, [this](OstrandML&) { progressed(); });
  const float reached = _oml->progressPercentHuman();
  _foreground->setFill(reached);
  write();
  // A first state has to be entered here, as progressed() only swaps one state for the other.
  if (reached == 1)
    toState<StateFull>();
  else
    toState<StateNotFull>();
}

void MLBar::destroyed() {
  MonoStateMachine::destroyed();
  if (_oml) _oml->dispose();
}

// Beyond the target neither state is entered.
void MLBar::progressed() {
  const float reached = _oml->progressPercentHuman();
  Tween::Fill(_foreground, reached, 0.25f);
  write();
  // Asking for the opposite state keeps repeated events at the same side of the goal from entering
  // a state again.
  if (reached == 1 && state<StateNotFull>()) toState<StateFull>();
  if (reached < 1 && state<StateFull>()) toState<StateNotFull>();
}

void MLBar::write() {
  if (!_text) return;
  const double done = _oml->progressHuman(), target = _oml->targetHuman();
  // A target of zero reads as 100% instead of dividing by zero; 3 of 4 reads as 75%, or as 3/4.
  _text->setText(_inPercent ? Numbers::General(target == 0 ? 100 : done / target * 100) + "%"
                            : Numbers::General(done) + "/" + Numbers::General(target));
}
