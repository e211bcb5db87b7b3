/*
 * Draws numbers and texts by chance. Ranged numbers and strings use the app's generator, the
 * full-width integers one of this file's own.
 */
#include "core/helpers/RandomHelpers.h"

#include "base/Utf8.h"

static Global<Random> bits;

int RandomHelpers::Random(int minInclusive, int maxExclusive) {
  // The leading :: is needed, since Random alone names this method here.
  return ::Random::App().whole(minInclusive, maxExclusive);
}

std::string RandomHelpers::RandomString(int length, bool extendedSet) {
  static const std::vector<std::string>& plain = *new std::vector(
      Utf8::Elements("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789"));
  static const std::vector<std::string>& extended = *new std::vector(Utf8::Elements(
      "\"!#$%&'()*+,-2./"
      "0123456789:;<=>?@ABCDEFGHIJKLMNOPQRSTVWXYZ[]^_`abcdefghijklmnopqrstuvwxyz{|}~^"
      "ˆ‰‹‘’“•–—˜¡¢£¥§©¬®°µ¶¿ÀÁÂÃÄÅÆÇÈÉÊÌÍÎÏÑàáâãäåæçèéêëñ "));
  // The alphabets hold elements, not bytes, so an accented letter is drawn whole and length counts
  // letters.
  const auto& alphabet = extendedSet ? extended : plain;
  std::string text;
  while (length-- > 0) text += alphabet[size_t(Random(0, int(alphabet.size())))];
  return text;
}

int32_t RandomHelpers::RandomInt32() { return int32_t(bits->bits()); }
uint32_t RandomHelpers::RandomUInt32() { return uint32_t(bits->bits()); }
uint64_t RandomHelpers::RandomUInt64() { return bits->bits(); }
