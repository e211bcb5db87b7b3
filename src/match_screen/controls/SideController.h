#pragma once
#include "match/words/TurnValidation.h"
#include "match_screen/controls/SharedScoreboard.h"

class Player;

// One player's half of the scoreboard. During that player's turn it also writes the line in the
// middle.
class SharedScoreboard::SideController : public Object {
 public:
  struct Parts {
    Ref<Particles> glow;
    Ref<Image> glowBox;
    Ref<Text> name;
    Ref<PolishingTextTween> points;
    std::vector<Ref<Node>> rounds;
  };

  SideController(SharedScoreboard& scoreBoard, Player& player, Parts parts);
  void animate();  // the points count up to the player's total
  void showAway(bool away);

 private:
  void makeRoomForName();
  void turnBegan();
  void tellWhoPlays();
  void onPostTurnBegan();
  void onValidPlacement(const TurnValidation::WordCollection& words);
  void onInvalidPlacement();
  void showLine(float playing, float pending, int points, float seconds);
  void markRounds(int begun, int done);

  SharedScoreboard& _scoreBoard;
  Ref<Player> _player;
  Parts _parts;
  int _total = 0;
  bool _isAway = false;
  Subscription _valid, _invalid;
};
