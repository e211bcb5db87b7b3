#pragma once
#include <vector>

#include "engine/scene/Node.h"

class SpriteRenderer;

// The root of the club's board in the world: its backdrop, and the holders of grid and hand.
class SharedClubBoardBackground : public Component {
  DESCRIBED(SharedClubBoardBackground, Component)
 public:
  static Ref<SharedClubBoardBackground> Make();

  Node& boardHolder() const { return *_boardHolder; }
  Node& tileHolder() const { return *_tileHolder; }

  void setActive(bool active) { _content->show(active); }
  void loaded();          // lifts the cover
  void dim(bool dimmed);  // the grid steps back while a word is rewarded
  void toPostBoard();
  void donePostBoard();

 private:
  using Sprites = std::vector<Ref<SpriteRenderer>>;

  Ref<Node> _content, _boardHolder, _tileHolder, _loadingArea, _postBoardObj;
  Sprites _loadingSprites, _postBoardSprites;
  Ref<SpriteRenderer> _veil;
};
