/*
 * Lets a Value hold a Node or a Component; asked for its node, a component's value answers with
 * the component's own node.
 */
#include "base/Value.h"
#include "engine/scene/Node.h"

Value::Value(::Node* node) : Value(node, Kind::Node) {}
Value::Value(::Component* component) : Value(component, Kind::Component) {}

Node* Value::node() const {
  ::Component* part = component();
  return part ? &part->node() : static_cast<::Node*>(target(Kind::Node));
}

Component* Value::component() const { return static_cast<::Component*>(target(Kind::Component)); }
