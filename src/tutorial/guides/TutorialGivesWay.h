#pragma once
#include "engine/scene/Component.h"

class Canvas;
class Group;

// A tutorial's views lie above all dialogs. One with this is neither seen nor touched while the
// player has a dialog to answer that is none of the tutorial's: the hint, say, or the news that the
// connection is lost.
class TutorialGivesWay : public Component {
  DESCRIBED(TutorialGivesWay, Component)
 public:
  Ref<Node> subject;   // what the view points at: a dialog that holds it is in nobody's way
  Ref<Canvas> lifted;  // of the subject; it sinks back meanwhile

  static bool ToADialog(const Node* subject = nullptr);

  void create() override;
  void frame() override;

 private:
  Ref<Group> _group;
};
