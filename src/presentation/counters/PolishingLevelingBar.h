#pragma once
#include <functional>
#include <optional>
#include <string>

#include "data/expressions/OstrandML.h"
#include "engine/scene/Component.h"
#include "engine/tween/Tween.h"

class Image;
class Text;

// Experience against a table of levels: the level, how far the next one is, and a label. A gain
// fills the bar once for each level that it crosses.
class PolishingLevelingBar : public Component {
  DESCRIBED(PolishingLevelingBar, Component)
 public:
  enum class InternalDisplay { Detailed, Percent, Currency };  // 175/250, 50.00%, $1.75/$2.50
  class BarTween;

  PolishingLevelingBar();
  void setXP(int xp);    // shown at once
  void tweenTo(int xp);  // from what is shown now

  int xp() const { return _xp; }  // that is shown now
  int level() const { return levelOf(_xp); }
  int maxLevel() const;
  Ref<Image> foreground() const { return _foreground; }
  float tweenSpeed() const { return _tweenSpeed; }

  void create() override;
  void destroyed() override;

 private:
  Held<TypeTable> levels() const;
  Held<TypeRow> rowOf(int xp) const;  // the last one that begins at or below it
  int levelOf(int xp) const;
  float progressOf(int xp) const;                // within its level
  std::optional<int> levelMinXP(int row) const;  // where it begins; none past the last
  std::optional<int> nextLevelXP(int xp) const;
  void show(int xp, int needed);
  void showLevel(int level);

  std::string _typeTableName;  // the design table with a row for each level
  std::string _typeTableXPColumn, _typeTableLevelColumn = "id";
  Ref<Text> _internalTextPro, _levelTextPro;
  InternalDisplay _internalDisplay = InternalDisplay::Detailed;
  Ref<Image> _foreground;
  OstrandMLString _ostrandMLProgress;      // the experience; without it code sets that
  OstrandMLString _ostrandMLCurrentLevel;  // in place of the level that the experience reaches
  float _tweenSpeed = 0.5f;                // seconds for each level
  int _xp = 0;
  std::shared_ptr<BarTween> _barTween;
  Held<OstrandML> _oml, _omlLevel;
};

// The way of the bar from one amount to another. A new run takes over from the one that is under
// way.
class PolishingLevelingBar::BarTween {
 public:
  explicit BarTween(PolishingLevelingBar& bar) : _bar(bar) {}
  Event<int> onLevelChange;  // once for each level crossed

  void run(int xpStart, int xpEnd);
  BarTween& setOnComplete(std::function<void()> callback);
  void dispose() { _tween.stop(); }

 private:
  void nextSegment();
  void fillLastLevel();
  void changeLevel();
  void finish();
  void play(float from, float to, std::function<void(double)> step, void (BarTween::*then)());

  PolishingLevelingBar& _bar;
  int _xpEnd = 0, _levelCurrent = 0, _levelEnd = 0;
  Tween _tween;
  std::function<void()> _callback;
};
