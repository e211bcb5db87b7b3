#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "base/Value.h"

namespace Json {
// None when the text is not JSON or nested deeper than 100 levels. Numbers without fraction and
// exponent are long while they fit, others double.
std::optional<Value> Read(std::string_view text);
Value ReadOrNone(std::string_view text);  // for what is no JSON an empty value

// For whoever wrote the text: "line 12: Missing a comma or '}' after an object member.", or that a
// map says a name twice, which Read() lets pass. "" when all is well.
std::string Problem(std::string_view text);

// One line without blanks, maps in their order; whole fractions keep ".0", so that they come back
// as fractions. What JSON cannot say (a node, an action) is null.
std::string Write(const Value& value);

// The text as a JSON string, with its quotes.
std::string Quoted(std::string_view text);
}  // namespace Json
