#pragma once
#include "core/machines/MonoStateMachine.h"
#include "data/expressions/OstrandML.h"

class Image;
class Text;

// The way of an expression to its target, as a bar and a label. Of its two views it shows the one
// for a goal that is reached or the one for a goal that is not.
class PolishingMLBar : public MonoStateMachine {
  DESCRIBED(PolishingMLBar, MonoStateMachine)
 public:
  enum class OMLSource { String, Settings };  // the expression stands here, or in a setting
  struct StateFull;
  struct StateNotFull;

  void create() override;
  void destroyed() override;

 private:
  void progressed();
  void write();

  OMLSource _omlSource = OMLSource::String;
  OstrandMLString _omlString;
  int _settingTypeId = 0;
  Ref<Text> _text;
  bool _inPercent = false;
  Ref<Image> _foreground;
  Held<OstrandML> _oml;
};
