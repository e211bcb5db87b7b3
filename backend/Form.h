#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "base/Value.h"

namespace backend {
// The body of a POST: URL-encoded, or multipart when a picture comes with it.
struct Form {
  static std::optional<Form> Read(std::string_view contentType, std::string_view body);

  Map fields;        // texts
  std::string file;  // the one binary part, or empty
};
}  // namespace backend
