#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "base/Value.h"

class ClassInfo;
struct EventInfo;

// "Class.operation" or "Class.operation(3, \"text\")", as templates write it behind an event.
struct NamedCall {
  std::string text;
  std::string className, operation;
  List arguments;
  bool hasArguments = false;

  // Throws std::runtime_error with what is wrong, the nearest known name included.
  static NamedCall Parse(std::string_view text);
  // On the node itself, else its nearest ancestor with that class, else the class's static
  // operation. Without written arguments it gets as many of the given ones as it takes. False and
  // one log line when that fails.
  bool run(Node& from, const List& given = {}) const;
};

// An event of a node's component and what the template hung on it.
struct EventBinding {
  size_t component;
  const EventInfo* event;
  std::shared_ptr<const std::vector<NamedCall>> calls;
};
