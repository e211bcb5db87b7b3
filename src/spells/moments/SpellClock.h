#pragma once
#include <string>

#include "engine/scene/Component.h"
#include "engine/tween/Tween.h"

class Particles;
class Text;

// The alarm clock that tells how a spell has changed the time. It comes when the card has whirled
// away, and goes by itself.
class SpellClock : public Component {
  DESCRIBED(SpellClock, Component)
 public:
  static void ShowAdded(int seconds);
  static void ShowDuration(int seconds);
  static void ShowStolen(int seconds, bool gainOnTheLeft);

 private:
  static Ref<SpellClock> Make(const std::string& path, const std::string& seconds, float x = 0);
  Sequence appear(float scale, float spin);  // up to the turn of its hand
  Sequence showText(float spin);
  Tween tilt();
  void leave(Sequence shown, Tween exit);

  Ref<Node> _hand;
  Ref<Text> _text;
  Ref<Particles> _sparks;
};
