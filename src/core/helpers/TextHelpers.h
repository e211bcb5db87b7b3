#pragma once
#include <string>
#include <string_view>
#include <vector>

// Texts, digests and versions.
class TextHelpers {
 public:
  static std::string MD5(std::string_view text);  // 32 lower-case hexadecimal digits
  static std::string Base64Encode(std::string_view text);
  static std::string Base64Decode(std::string_view text);  // throws when it is none
  // As saves travel: see Digest::PackText.
  static std::string CompressString(std::string_view text);
  static std::string DecompressString(std::string_view text);  // throws when it is none

  // A to Z alone: for names in the code, not for players.
  static std::string ToLower(std::string_view text);

  // "a,,b" has three pieces, "" has one. They are parts of the text, which must outlast them.
  static std::vector<std::string_view> Split(std::string_view text, char at);

  static int LevenshteinDistance(std::string_view a, std::string_view b);
  // Among the candidates at least as long as the text; 0 when there is none.
  static int FindClosestMatchStringIndex(std::string_view text,
                                         const std::vector<std::string>& candidates);
  static std::string FindClosestMatchString(std::string_view text,
                                            const std::vector<std::string>& candidates);

  static bool isEmailValid(std::string_view email);
  static bool IsAtLeastVersion(std::string_view version);  // this client, compared with "1.2.3"
  // A text of the design table "stringuistics"; an unknown name comes back as it is.
  static std::string Localize(const std::string& name,
                              const std::vector<std::string>& arguments = {});
};
