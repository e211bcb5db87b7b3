#pragma once
#include <vector>

#include "engine/scene/Node.h"

class Group;

// A dot and the stroke that leaves it.
class SharedMinigameLineSegment : public Component {
  DESCRIBED(SharedMinigameLineSegment, Component)
 public:
  static Ref<SharedMinigameLineSegment> Make();

  void setStartPos(Vector position);
  void updateLineEnd(Vector position);
  void setEndPos(Vector position) { updateLineEnd(position); }
  void animateIn() { fadeTo(1); }
  void animateOut() { fadeTo(0); }

 private:
  void fadeTo(float alpha);

  Ref<Node> _line, _lineTarget, _circle;
  Ref<Group> _group;
};

// The thread through the selected dice and on to the finger.
// Positions are points of the board's canvas.
class SharedMinigameLine : public Component {
  DESCRIBED(SharedMinigameLine, Component)
 public:
  static Ref<SharedMinigameLine> Make(Node& parent);

  void addPoint(Vector position);
  void updateLineEnd(Vector position);
  void clear();

 private:
  std::vector<Ref<SharedMinigameLineSegment>> _segments;
  int _index = -1;  // of the last point
};
