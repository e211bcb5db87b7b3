#pragma once
#include <string>

#include "data/expressions/OstrandML.h"
#include "engine/scene/Component.h"
#include "engine/tween/Tween.h"

class Text;

// A number that counts to each new value it is given, between a prefix and a suffix.
class PolishingTextTween : public Component {
  DESCRIBED(PolishingTextTween, Component)
 public:
  // Default counts, except that the first value jumps.
  enum class AnimationMode { Default, Never, Always };

  // The callback runs when the number is reached, also when a later value has taken over the
  // display meanwhile. Answers the count, after a jump the one before.
  Tween setValue(double value, AnimationMode mode = AnimationMode::Default,
                 std::function<void()> callback = {});
  double value() const { return _value; }  // the number now shown, without the offset
  float duration() const { return _duration; }
  void setDuration(float seconds);
  float offset() const { return _offset; }
  void setOffset(float offset);  // added to the value for display

  std::string format(double value) const;                // what the counter shows for a value
  void setText(std::string prefix, std::string suffix);  // seen at the next change

  // Follows the progress of an expression, without what the player has yet to collect.
  void setMLSource(std::string text);  // built when the counter starts
  void setOml(Held<OstrandML> oml);    // from now on
  const Held<OstrandML>& oml() const { return _oml; }
  void omlAutoUpdateOn();  // again, and takes its progress at once
  void omlAutoUpdateOff() { _omlListenForChanges = false; }

  void start() override;
  void shown() override;
  void destroyed() override;

 private:
  void count(double value) { setValue(value); }
  void countOml();
  void update();
  void write(const std::string& text);
  void fadePanel(double shown);

  Ref<Text> _text;
  double _value = 0;
  bool _tweenFirst = false;
  float _duration = 0.25f;
  Ease _ease = Ease::Linear;
  int _decimalPlaces = 0;
  bool _thousandSeparator = true;
  bool _numberToHuman = false;
  bool _brief = false;  // "12.3K"
  double _most = 0;     // 99: more than that is "99+"
  std::string _prefix, _suffix;
  OstrandMLString _ostrandMLSource;
  bool _omlListenForChanges = true;
  bool _hideCanvasGroupIfZero = false;
  bool _hiddenCanvasGroup = false;
  bool _firstSet = false;
  Held<OstrandML> _oml;
  Subscription _omlProgress, _collected;
  Tween _tween;
  int _counts = 0;  // only the latest count writes the number
  float _offset = 0;
  bool _destroyed = false;
};
