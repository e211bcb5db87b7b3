/*
 * Turns the text of a call in a template into a checked NamedCall and later carries it out.
 * Parse() cuts off the arguments, splits class from operation and looks both up in the Registry;
 * run() looks them up again and searches upwards from a node for an object to call.
 */
#include "engine/scene/NamedCall.h"

#include <stdexcept>

#include "base/Json.h"
#include "base/Log.h"
#include "engine/names/ClassInfo.h"
#include "engine/scene/Node.h"

// Names are checked right here, so that a template tells of its mistakes when it is read.
NamedCall NamedCall::Parse(std::string_view text) {
  NamedCall call;
  call.text = text;
  size_t open = text.find('(');
  if (open != text.npos) {
    if (!text.ends_with(')'))
      throw std::runtime_error("\"" + call.text + "\" lacks its closing bracket");
    // For "Door.open(3)" the bracket is at 9 and the size is 12, so one character from 10 on is
    // taken: "3".
    const std::string inside(text.substr(open + 1, text.size() - open - 2));
    const auto arguments = Json::Read("[" + inside + "]");
    if (!arguments) throw std::runtime_error("The arguments of \"" + call.text + "\" are not JSON");
    call.arguments = arguments->list();
    // Also set for "()", whose empty list then replaces the arguments the event gives.
    call.hasArguments = true;
    text = text.substr(0, open);
  }
  // Searched after the arguments are gone, so a dot inside them does not count. The last dot
  // splits, so the class name may hold others.
  size_t dot = text.rfind('.');
  if (dot == text.npos)
    throw std::runtime_error("\"" + call.text + "\" is not of the form Class.operation");
  call.className = text.substr(0, dot);
  call.operation = text.substr(dot + 1);

  const ClassInfo* info = Registry::find(call.className);
  if (!info) {
    const std::string nearest = Registry::nearestClass(call.className);
    throw std::runtime_error("No class " + call.className + "; nearest: " + nearest);
  }
  if (!info->operation(call.operation) && !info->globalOperation(call.operation)) {
    std::vector<std::string> known;
    for (; info; info = info->base) {
      for (const Operation& operation : info->operations) known.push_back(operation.name);
      for (const Operation& operation : info->globalOperations) known.push_back(operation.name);
    }
    throw std::runtime_error("No operation " + call.className + "." + call.operation +
                             "; nearest: " + Registry::nearest(call.operation, known));
  }
  return call;
}

bool NamedCall::run(Node& from, const List& given) const {
  const ClassInfo* info = Registry::find(className);
  const Operation* found = info ? info->operation(operation) : nullptr;
  Object* target = nullptr;
  // Stops at the first node that has a target; without a matching operation it does not search at
  // all.
  for (Node* node = &from; found && node && !target; node = node->parent())
    target = findTarget(node, *info);
  if (!target) found = info ? info->globalOperation(operation) : nullptr;
  if (found && found->call(target, hasArguments ? arguments : given)) return true;
  Log::Error("Cannot call " + text + " from " + from.path());
  return false;
}
