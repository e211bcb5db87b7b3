#pragma once
#include <memory>

#include "engine/scene/Node.h"

class Template;

// Keeps a view alive for as long as its own node is there.
class TemplateInvoker : public Component {
  DESCRIBED(TemplateInvoker, Component)
 public:
  Node* target() const { return _target.get(); }
  void create() override;
  void destroyed() override { destroy(_target); }

 private:
  std::shared_ptr<Template> _template;
  Ref<Node> _target;
};
