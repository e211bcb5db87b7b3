#pragma once
#include <functional>

#include "engine/scene/Node.h"

class Text;

// Opens a round with its number and whose turn it is. Outside a match: round 1, the player's.
class SharedPreRound : public Component {
  DESCRIBED(SharedPreRound, Component)
 public:
  // The callback runs when it has gone.
  static Ref<SharedPreRound> Make(std::function<void()> callback = {});

 private:
  void make(std::function<void()> callback);

  Ref<Node> _burst, _ambiance;
  Ref<Node> _ribbon;  // bears the round's text
  Ref<Text> _whoseTurnText, _roundText;
};
