#pragma once
#include <functional>
#include <string>

#include "engine/scene/Node.h"

class Group;
class Text;

// A notice that floats up from where a tile was refused.
class SharedClubMaxTiles : public Component {
  DESCRIBED(SharedClubMaxTiles, Component)
 public:
  // At a place as the interface's camera sees it. Without a text it says that the hand is full.
  static Ref<SharedClubMaxTiles> Make(Vector startPos, std::function<void()> callback,
                                      const std::string& text = "");
  static Ref<SharedClubMaxTiles> Over(const Node& inWorld, std::function<void()> callback,
                                      const std::string& text = "");

 private:
  void make(Vector startPos, std::function<void()> callback, const std::string& text);

  Ref<Node> _container;
  Ref<Group> _group;
  Ref<Text> _text;
};
