/*
 * Shows the progress of an OstrandML as a filled image and, where there is one, a text. create()
 * makes it from a setting or from the string field, subscribes to it and sets the first fill and
 * state without a tween. Later progress events animate the fill, rewrite the text and switch
 * between the full and the not full state.
 */
#include "presentation/PolishingMLBar.h"

#include "core/SettingHelpers.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "engine/values/Class.h"
#include "engine/values/Numbers.h"

using Bar = PolishingMLBar;
static Enumeration<Bar::OMLSource> sources{{"String", Bar::OMLSource::String}, {"Settings", Bar::OMLSource::Settings}};

struct Bar::StateFull : MonoState {};
struct Bar::StateNotFull : MonoState {};

void Bar::describe(Class<Bar>& c) {
  c.field("_omlSource", &Bar::_omlSource).field("_omlString", &Bar::_omlString);
  c.field("_settingTypeId", &Bar::_settingTypeId).field("_text", &Bar::_text).field("_inPercent", &Bar::_inPercent);
  c.field("_foreground", &Bar::_foreground).states<StateFull, StateNotFull>();
}

void Bar::create() {
  const bool fromSettings = _omlSource == OMLSource::Settings;
  _oml = fromSettings ? OstrandML::Make(SettingHelpers::settingString(_settingTypeId)) : _omlString.render();
  _oml->activateEvents();
  _oml->onProgress.listen(this, [this](OstrandML&) { progressed(); });
  const float reached = _oml->progressPercentHuman();
  _foreground->setFill(reached);
  write();
  if (reached == 1)
    toState<StateFull>();
  else
    toState<StateNotFull>();
}

void Bar::destroyed() {
  MonoStateMachine::destroyed();
  // Null when create() has not run.
  if (_oml) _oml->dispose();
}

// Beyond the target neither state is entered.
void Bar::progressed() {
  const float reached = _oml->progressPercentHuman();
  Tween::Fill(_foreground, reached, 0.25f);
  write();
  // The current state is checked too, so repeated events at the same progress do not enter it
  // again.
  if (reached == 1 && state<StateNotFull>()) toState<StateFull>();
  if (reached < 1 && state<StateFull>()) toState<StateNotFull>();
}

void Bar::write() {
  if (!_text) return;
  const double done = _oml->progressHuman(), target = _oml->targetHuman();
  // With 3 done of 4 this reads 75% or 3/4.
  _text->setText(_inPercent ? Numbers::General(done / target * 100) + "%"
                            : Numbers::General(done) + "/" + Numbers::General(target));
}
