#pragma once
#include "engine/scene/Node.h"

class SharedMinigameSelection;
class Text;

// The points of a word: they spin up from its last die, become a star and fly to the counter.
class SharedMinigamePointsDisplay : public Component {
  DESCRIBED(SharedMinigamePointsDisplay, Component)
 public:
  // From a point of the board's canvas to one of the world.
  static Ref<SharedMinigamePointsDisplay> Make(int points, int scoreId, Vector startPos,
                                               Vector endPos, float duration);
  void animateOut();  // in place of the flight

 private:
  void appear(Vector startPos, float duration);
  void fly(Vector endPos);
  void land();

  Ref<Text> _pointsText;
  Ref<Node> _star, _text;
  Ref<SharedMinigameSelection> _panel;
  int _scoreId = 0;
};
