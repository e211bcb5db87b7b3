/*
 * Reads parameters from the address that opened the app, either from path pairs or from a query,
 * and looks up launch parameters by key.
 */
#include "server/RunParameters.h"

#include "engine/system/Log.h"
#include "engine/values/Json.h"
#include "server/Config.h"
#include "server/ServerBase.h"

// Empty pieces are kept, so "a//b" gives "a", "" and "b", and an empty text gives one empty piece.
// The pieces point into the text, which must outlive them.
static std::vector<std::string_view> split(std::string_view text, char at) {
  std::vector<std::string_view> pieces;
  for (size_t from = 0, to; from <= text.size(); from = to + 1) {
    to = std::min(text.find(at, from), text.size());
    pieces.push_back(text.substr(from, to - from));
  }
  return pieces;
}

Map RunParameters::ReadLink(std::string_view address) {
  Map parameters;
  size_t colon = address.find("://");
  if (colon == address.npos) return parameters;
  auto pieces = split(address.substr(colon + 3), '/');
  for (size_t i = 0; i + 1 < pieces.size(); i += 2) parameters.set(pieces[i], pieces[i + 1]);
  return parameters;
}

Map RunParameters::ReadQuery(std::string_view address) {
  Map parameters;
  size_t mark = address.find('?');
  if (mark == address.npos) return parameters;
  // Only pieces with exactly one "=" count: "a=1&b&c=2=3" gives just a = 1.
  for (std::string_view piece : split(address.substr(mark + 1), '&'))
    if (auto parts = split(piece, '='); parts.size() == 2) parameters.set(parts[0], parts[1]);
  return parameters;
}

std::optional<std::string> RunParameters::LaunchParam(std::string_view key) {
  const Value* value = _LaunchParams->find(key);
  return value ? value->toText() : std::nullopt;
}
