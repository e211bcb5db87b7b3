#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "base/Value.h"

namespace backend {
// The body of a POST: URL-encoded, or multipart when a picture comes with it.
struct Form {
  static constexpr size_t MostFields = 500;
  static constexpr const char* IdHeader = "X-Request-Id";

  static std::optional<Form> Read(std::string_view contentType, std::string_view body);

  Map fields;           // texts
  std::string file;     // the one binary part, or empty
  std::string id = "";  // of the request, from its header: the same in every attempt; may be empty
  std::string address = "";  // of the device; empty for this machine
};
}  // namespace backend
