#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/Node.h"

class Template;

// Stands where a shared view is to be: an avatar in a list item, for example. It makes the view,
// hands it its texts through the view's own make(), and goes.
class SharedItemSwapper : public Component {
  DESCRIBED(SharedItemSwapper, Component)
 public:
  enum class InvokationStrategy { Creation, FirstFrame, Manual };
  enum class ReplacementStrategy { Replace, Child };

  std::shared_ptr<Template> sharedTemplate;  // its component with make() is named like it
  ReplacementStrategy replacementStrategy = ReplacementStrategy::Replace;
  bool destroyImageOnChild = true;
  bool callMake = true;

  Node* run(std::vector<std::string> parameters);  // swaps now, whatever the strategy
  void create() override;
  void start() override;

 private:
  Node* runInternal();
  void makeView(Node& view) const;

  InvokationStrategy _invokeOn = InvokationStrategy::Creation;
  std::vector<std::string> _parameters;
  Event<Node*> _afterCreation;
  Ref<Node> _instance;
};
