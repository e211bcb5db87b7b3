/*
 * Checks how Utf8 measures, cleans, cuts, compares and fills in text. Lengths and limits count
 * UTF-16 units, while cuts fall only between elements, that is, what a reader sees as one
 * character. The examples therefore use accents, joined emoji and broken bytes, where bytes, units
 * and elements differ.
 */
#include "base/Utf8.h"

#include <gtest/gtest.h>

using Texts = std::vector<std::string>;

TEST(Utf8, LengthsAreInUtf16Units) {
  EXPECT_EQ(Utf8::Length("abc"), 3u);
  EXPECT_EQ(Utf8::Length("é"), 1u);
  // The letter and its combining accent are two units though one element; an emoji beyond the
  // first 65,536 characters also takes two.
  EXPECT_EQ(Utf8::Length("e\u0301"), 2u);
  EXPECT_EQ(Utf8::Length("😀"), 2u);
}

TEST(Utf8, CleaningDropsWhatIsNoCharacter) {
  // Only the broken bytes go: after \xC3 a second byte is missing, and the bracket in its place
  // must stay. A zero byte is dropped as well, and its text needs the length 3 to reach past it.
  for (auto [dirty, clean] : std::vector<std::pair<std::string, std::string>>{
           {"héllo 😀", "héllo 😀"},
           {"a\xF0\x9F\x98", "a"},  // an emoji cut short
           {"a\xED\xA0\xBD"
            "b",
            "ab"},  // half of a surrogate pair
           {"\xFF\xC3(é", "(é"},
           {std::string("a\0b", 3), "ab"}}) {
    EXPECT_EQ(Utf8::Clean(dirty), clean);
    // Plain letters are taken eight at a time; what follows must be found at every distance.
    const std::string letters = "abcdefghijklmnop";
    for (size_t i = 0; i <= letters.size(); ++i)
      EXPECT_EQ(Utf8::Clean(letters.substr(i) + dirty + letters),
                letters.substr(i) + clean + letters)
          << i;
  }
}

TEST(Utf8, CutsBetweenElements) {
  // Three emoji with joiners between them: one element of 2 + 1 + 2 + 1 + 2 = 8 units.
  const std::string family = "👨‍👩‍👧", accented = "e\u0301";
  EXPECT_EQ(Utf8::Elements("a" + accented + family + "b"), (Texts{"a", accented, family, "b"}));
  EXPECT_EQ(Utf8::Elements("a\r\nb"), (Texts{"a", "\r\n", "b"}));
  EXPECT_EQ(Utf8::Elements(""), Texts{});
  EXPECT_EQ(Utf8::Elements("é\r\nb"), (Texts{"é", "\r\n", "b"}));
  EXPECT_EQ(Utf8::Cut("abcdef", 4), "abcd");
  // The e alone would still fit into 3 units, but it is not parted from its accent.
  EXPECT_EQ(Utf8::Cut("ab" + accented, 3), "ab");
  EXPECT_EQ(Utf8::Cut("ab" + accented, 4), "ab" + accented);
  // The first emoji would fit, but the family is kept whole or not at all.
  EXPECT_EQ(Utf8::Cut("a" + family, 5), "a");
  EXPECT_EQ(Utf8::Cut("a", 0), "");
}

TEST(Utf8, UpperAndTrimKnowAllScripts) {
  // The text may grow: ß becomes two letters.
  EXPECT_EQ(Utf8::Upper("straße, été, привет, ώρα"), "STRASSE, ÉTÉ, ПРИВЕТ, ΏΡΑ");
  EXPECT_EQ(Utf8::Upper(""), "");
  // The no-break space and the wide ideographic space count as blanks too.
  EXPECT_EQ(Utf8::Trim(" \t\u00A0héé \u3000\n"), "héé");
  EXPECT_EQ(Utf8::Trim(" \n "), "");
}

TEST(Utf8, OrdersAsReadersExpect) {
  Texts names{"zoe", "Émile", "Bob", "anna", "emil", "Zack"};
  // Plain byte order would put Bob and Zack before anna, and Émile after zoe.
  std::ranges::sort(names, [](auto& a, auto& b) { return Utf8::Compare(a, b) < 0; });
  EXPECT_EQ(names, (Texts{"anna", "Bob", "emil", "Émile", "Zack", "zoe"}));
  EXPECT_EQ(Utf8::Compare("same", "same"), 0);
}

TEST(Utf8, ReplacesEachPlaceOnce) {
  EXPECT_EQ(Utf8::Replace("a::b::c", "::", "."), "a.b.c");
  // The replacement contains what is sought; it is not searched again, or this would never end.
  EXPECT_EQ(Utf8::Replace("<NAME>, <NAME>!", "<NAME>", "the <NAME>"), "the <NAME>, the <NAME>!");
  EXPECT_EQ(Utf8::Replace("none", "x", "y"), "none");
}

TEST(Utf8, Format) {
  // Doubled braces stand for one. A number without an argument stays as it is, as does what is no
  // number. A single brace without its partner leaves the whole text unchanged, even the {0}
  // before it.
  for (auto [text, result] :
       std::vector<std::pair<std::string, std::string>>{{"{0} beats {1}", "Ann beats Bob"},
                                                        {"{1}{1}", "BobBob"},
                                                        {"{{0}} {0}", "{0} Ann"},
                                                        {"{2}", "{2}"},
                                                        {"{0} and {", "{0} and {"},
                                                        {"{0} }", "{0} }"},
                                                        {"{0", "{0"},
                                                        {"{-1}", "{-1}"},
                                                        {"{x}", "{x}"}}) {
    EXPECT_EQ(Utf8::Format(text, {"Ann", "Bob"}), result);
  }
}
