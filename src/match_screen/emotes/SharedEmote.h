#pragma once
#include <string>

#include "core/machines/MonoStateMachine.h"
#include "engine/tween/Tween.h"

class Image;
class Text;

// The speech bubble below a player's avatar, for an emote or a line of chat.
class SharedEmote : public MonoStateMachine {
  DESCRIBED(SharedEmote, MonoStateMachine)
 public:
  class StateImage;
  class StateText;

  static Ref<SharedEmote> Make(bool isMe, const Node& origin);
  void show(const std::string& message);
  void show(int id);  // of a row of "emotes"; an unknown one shows nothing
  void tapMe();

 private:
  void make(bool isMe, const Node& origin);
  void pop();

  Ref<Image> _image;
  Ref<Text> _text;
  Ref<Node> _speechBubble;
  Tween _pop;
};
