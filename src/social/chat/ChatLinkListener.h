#pragma once
#include "engine/scene/Component.h"

class Text;

// Beside any touchable rich text: a tap on a link opens a player's card, or offers that player a
// puzzle piece.
class ChatLinkListener : public Component {
  DESCRIBED(ChatLinkListener, Component)
 public:
  bool touch(const TouchEvent& event) override;

 private:
  Ref<Text> _chatText;
};
