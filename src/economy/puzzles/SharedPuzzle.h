#pragma once
#include "engine/scene/Node.h"

class Image;

// The picture of the running puzzle, as far as the player holds its pieces. The rest is its
// silhouette.
class SharedPuzzle : public Component {
  DESCRIBED(SharedPuzzle, Component)
 public:
  static Ref<SharedPuzzle> Make(bool listenForUpdates);

  void hardRefresh();  // another puzzle may run by now
  void refresh();
  void withhold(int index);  // a piece that is still to fly in; -1: none

  void start() override;

 private:
  Ref<Image> _foreground, _silhouette;
  // The first holds the picture nine times, each through the mask of one piece.
  Ref<Node> _pieces, _outline;
  bool _listenForUpdates = false;
  int _withheld = -1;
};
