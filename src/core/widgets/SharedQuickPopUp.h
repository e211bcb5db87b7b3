#pragma once
#include <functional>
#include <vector>

#include "base/Value.h"
#include "base/Vector.h"
#include "engine/scene/Component.h"

class Group;
class Image;
class PolishingTextTween;
class Text;

// A picture, a text or a counter that rises from a place in the world.
class SharedQuickPopUp : public Component {
  DESCRIBED(SharedQuickPopUp, Component)
 public:
  enum class ColoredText { Red, Green };

  // With kill it fades at the end and goes. Without a parent it lies on the topmost layer.
  static Ref<SharedQuickPopUp> Make(Vector worldPos, float yOffset, float duration, float scale,
                                    bool kill = true, const std::string& displayText = "",
                                    const std::string& displayImagePath = "",
                                    ColoredText textColor = ColoredText::Green,
                                    std::function<void()> callback = {}, Ref<Node> parent = {});
  void make(Vector worldPos, float yOffset, float duration, float scale, bool kill,
            const std::string& displayText, const std::string& displayImagePath,
            ColoredText textColor, std::function<void()> callback, Ref<Node> parent);
  // Counts from one to the other; the callback runs when it arrives.
  void updateDisplayValue(const Value& originalscore, const Value& score,
                          std::function<void()> callback = {});

 private:
  Ref<Image> _displayImage;
  Ref<Text> _displayText;
  Ref<Group> _canvasGroup;
  Ref<PolishingTextTween> _xpTween;
  std::vector<Colour> _Mats;  // by ColoredText
};
