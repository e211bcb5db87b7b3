#pragma once
#include <functional>
#include <string>

#include "engine/scene/Component.h"

class Text;

// The instruction and the Done button while several tiles are picked.
class SharedSelectMultipleTiles : public Component {
  DESCRIBED(SharedSelectMultipleTiles, Component)
 public:
  static Ref<SharedSelectMultipleTiles> Make(std::function<void()> callback,
                                             const std::string& message = "");
  void tapDone();

 private:
  Ref<Text> _text;
  std::function<void()> _callback;
};
