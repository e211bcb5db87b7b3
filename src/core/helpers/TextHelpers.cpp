/*
 * Encodes, splits, compares and localizes texts. Digest does the encoding, and the decoders here
 * turn its empty result into an exception. The closest-match functions rest on
 * LevenshteinDistance, which compares whole UTF-8 elements, and the version check rests on Split.
 * Localize looks its text up in the design table.
 */
#include "core/helpers/TextHelpers.h"

#include <numeric>
#include <stdexcept>

#include "base/Digest.h"
#include "base/Utf8.h"
#include "data/tables/TypeSelect.h"
#include "server/start/Config.h"

std::string TextHelpers::MD5(std::string_view text) { return Digest::Md5(text); }
std::string TextHelpers::Base64Encode(std::string_view text) { return Digest::Base64(text); }
std::string TextHelpers::Base64Decode(std::string_view text) {
  if (auto decoded = Digest::FromBase64(text)) return *decoded;
  throw std::runtime_error("No Base64 text");
}

std::string TextHelpers::CompressString(std::string_view text) { return Digest::PackText(text); }
std::string TextHelpers::DecompressString(std::string_view text) {
  if (auto unpacked = Digest::UnpackText(text)) return *unpacked;
  throw std::runtime_error("No compressed text");
}

std::string TextHelpers::ToLower(std::string_view text) {
  std::string lower(text);
  for (char& c : lower)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return lower;
}

std::vector<std::string_view> TextHelpers::Split(std::string_view text, char at) {
  std::vector<std::string_view> pieces;
  // The loop also runs at from == size, so "a," gives "a" and an empty last piece. Without a
  // further separator, to is the size and the next from ends the loop.
  for (size_t from = 0, to; from <= text.size(); from = to + 1) {
    to = std::min(text.find(at, from), text.size());
    pieces.push_back(text.substr(from, to - from));
  }
  return pieces;
}

int TextHelpers::LevenshteinDistance(std::string_view a, std::string_view b) {
  auto left = Utf8::Elements(a), right = Utf8::Elements(b);
  // One row of the distance table is enough: after round i, row[j] is the distance from the first
  // i elements of a to the first j of b. It starts as 0, 1, 2 and so on, the insertions that an
  // empty text needs.
  std::vector<int> row(right.size() + 1);
  std::iota(row.begin(), row.end(), 0);
  for (size_t i = 1; i <= left.size(); ++i) {
    // Keeps the diagonal value of the previous round, which the row is about to overwrite.
    int corner = std::exchange(row[0], int(i));
    for (size_t j = 1; j <= right.size(); ++j) {
      int above = row[j];
      // The cheapest of removing, inserting and replacing, where equal elements replace for
      // nothing: "cat" to "cart" costs 1.
      row[j] = std::min({above + 1, row[j - 1] + 1, corner + (left[i - 1] != right[j - 1])});
      corner = above;
    }
  }
  return row.back();
}

int TextHelpers::FindClosestMatchStringIndex(std::string_view text,
                                             const std::vector<std::string>& candidates) {
  int best = INT_MAX, index = 0;
  for (size_t i = 0; i < candidates.size(); ++i) {
    if (Utf8::Length(candidates[i]) < Utf8::Length(text)) continue;
    int distance = LevenshteinDistance(text, candidates[i]);
    // On a tie the earlier candidate stays.
    if (distance >= best) continue;
    best = distance;
    index = int(i);
  }
  return index;
}

std::string TextHelpers::FindClosestMatchString(std::string_view text,
                                                const std::vector<std::string>& candidates) {
  return candidates.empty() ? ""
                            : candidates[size_t(FindClosestMatchStringIndex(text, candidates))];
}

// One "@" with something before it, and behind it a "." inside; no blanks.
bool TextHelpers::isEmailValid(std::string_view email) {
  size_t at = email.find('@');
  if (at == 0 || at == email.npos || email.find_first_of("@ \t\r\n\f\v", at + 1) != email.npos)
    return false;
  if (email.find_first_of(" \t\r\n\f\v") != email.npos) return false;
  size_t dot = email.find('.', at + 2);
  return dot != email.npos && dot + 1 < email.size();
}

bool TextHelpers::IsAtLeastVersion(std::string_view version) {
  const std::array<int, 3> client{Config::Version, Config::SubVersion, Config::Build};
  std::array<int, 3> wanted{};
  const auto parts = Split(version, '.');
  for (size_t i = 0; i < parts.size(); ++i) {
    const auto number = parts[i].empty() ? std::nullopt : Value(parts[i]).toInt();
    if (!number) return false;
    // Parts left out count as 0, so "1.2" asks for 1.2.0. A fourth part must be a number but is
    // not compared.
    if (i < wanted.size()) wanted[i] = *number;
  }
  // Arrays compare from the left and by number, so 1.10.0 is above 1.9.5.
  return wanted <= client;
}

std::string TextHelpers::Localize(const std::string& name,
                                  const std::vector<std::string>& arguments) {
  auto table = TypeSelect::Select("stringuistics");
  auto row = table ? table->named(name) : nullptr;
  if (!row) return name;
  // Arguments go in first, so a backslash and n written inside one becomes a line break too.
  return Utf8::Replace(Utf8::Format(row->getString("text"), arguments), "\\n", "\n");
}
