#pragma once
#include <deque>
#include <functional>
#include <vector>

#include "core/helpers/SettingHelpers.h"
#include "engine/scene/Node.h"
#include "match_screen/banners/SharedTileToScore.h"

class Turn;

// Scores a turn: its tiles turn face up, a big word is celebrated, and stars carry the points to
// the scoreboard.
class SharedPostTurn : public Component {
  DESCRIBED(SharedPostTurn, Component)
 public:
  // The threshold is a setting: GoodMovePoints, GreatMovePoints or SplendidMovePoints.
  static bool Reaches(int points, Setting::Id threshold);
  static float TourSeconds(size_t letters);  // along a splendid word
  // From the end of the turn until its word has been celebrated and can have been read. 0 for one
  // that is only scored.
  static float CelebrationSeconds(int points, size_t letters);

  // The callback runs at its end: the match waits for it.
  static Ref<SharedPostTurn> Make(const Turn& turn, std::function<void()> callback);

 private:
  using Word = std::vector<Ref<SharedTile>>;

  void make(const Turn& turn, std::function<void()> callback);
  void stomp(const Word& word, bool superior);
  void tour(const Word& word);
  // Each after a time of its own between the two. With toIndex only the first ones, up to that
  // place.
  void playFireworks(const std::vector<Ref<Node>>& list, float delayMin, float delayMax,
                     int toIndex = -1);
  void doNext();

  std::vector<Ref<Node>> _fireworks, _fireworksRoundTwo;
  std::deque<Ref<SharedTile>> _tiles;  // whose star has not flown yet
  SharedTileToScore::ScoreSide _side = SharedTileToScore::ScoreSide::Left;
};
