#pragma once
#include "engine/scene/Component.h"

class Text;

// A short text in the world that pops up, rises and fades. Whoever makes it places it; it goes with
// the scene.
class SharedWorldText : public Component {
  DESCRIBED(SharedWorldText, Component)
 public:
  static Ref<SharedWorldText> Make(const std::string& text);
  void make(const std::string& text);

 private:
  Ref<Text> _text;
};
