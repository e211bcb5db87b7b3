#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Node.h"

// The tree of everything that is there. Searches see shown nodes in tree order:
// roots by age, depth first.
class Scene {
 public:
  // The first shown node of that name. With "/" any shown node may begin the path; the first that
  // has the rest wins.
  static Node* Find(std::string_view path);
  template <class T>
  static T* First() {
    for (Node* root : Roots())
      if (root->shown())
        if (T* found = root->below<T>()) return found;
    return nullptr;
  }
  template <class T>
  static std::vector<T*> All() {
    std::vector<T*> found;
    for (Node* root : Roots())
      if (root->shown()) root->collect(found);
    return found;
  }
  static const std::vector<Node*>& Roots();

  // At the end of the frame every root goes except the kept ones, then the scene's template is
  // made. The last wish of a frame wins.
  static void Load(std::string name);
  static void Keep(Node& root);
  static bool Ending();  // the old scene is being taken down; what is made now goes with it

  // For App: the steps of a frame that concern nodes.
  static void Step(FrameStage stage);
  static bool StartNew();  // false when nothing was waiting
  static void EndFrame();  // what was destroyed goes, a wished scene comes
  static void EndAll();

 private:
  friend Node;
  friend void destroy(Node* node);
  friend void destroy(Component* component);
  static void addRoot(Node& node);
  static void removeRoot(Node& node);
  static void created(Component& part);
  static void waiting(Component& part);
  static void destroyed(Node& node);
  static void destroyed(Component& part);
  static void forget(Component& part);
};
