/*
 * Tests how text with tags is split into spans and how escaping keeps tags from taking effect.
 * Each parsed text is turned back into one string, with the look of a span in brackets before its
 * letters, so a whole result can be compared at a glance.
 */
#include "engine/text/RichText.h"

#include <gtest/gtest.h>

namespace {

// The spans as text: "[what it looks like]letters".
std::string shown(std::string_view text) {
  RichText rich = RichText::Parse(text);
  std::string result;
  for (const RichText::Span& span : rich.spans) {
    std::string look;
    if (span.colour) look += span.colour->hex();
    if (span.size) look += std::to_string(int(span.size));
    if (span.bold) look += "b";
    if (span.italic) look += "i";
    if (span.underlined) look += "u";
    if (!span.link.empty()) look += "@" + span.link;
    if (!span.sprite.empty()) look += "*" + span.sprite;
    if (!look.empty()) result += "[" + look + "]";
    // A sprite stands for no letters of its own; its name is already in the brackets.
    result += span.sprite.empty() ? rich.text.substr(span.from, span.to - span.from) : "";
  }
  return result;
}

TEST(RichText, ReadsTags) {
  // Looks end by kind, not by nesting: after </b> the italics go on, while a closed size returns
  // to the outer one. Unknown or malformed tags stay as letters, but an unfinished one at the end
  // is dropped if it may still become a known tag.
  const std::pair<const char*, const char*> cases[] = {
      {"plain", "plain"},
      {"a<color=#FF0000>b</color>c", "a[#FF0000FF]bc"},
      {"<#00FF0080>b</color>c", "[#00FF0080]bc"},
      {"<COLOR=\"#FF0000\">b", "[#FF0000FF]b"},
      {"<size=12>a<size='24'>b</size>c</size>d", "[12]a[24]b[12]cd"},
      {"<b><i>a</b>b</i>c", "[bi]a[i]bc"},
      {"<u>a</u><br>b", "[u]a\nb"},
      {"<link=player|12>a</link>b", "[@player|12]ab"},
      {"x<sprite=icons/currency/gem>y", "x[*icons/currency/gem]y"},
      {"a<colour=red>b</what>", "a<colour=red>b</what>"},
      {"<color=red>a", "<color=red>a"},
      {"<size=-5>a<size=>b", "<size=-5>a<size=>b"},
      {"1 < 2 > 0 and <3", "1 < 2 > 0 and <3"},
      {"</b>a", "a"},
      {"", ""},
      // Cut anywhere, as by a text that is being typed.
      {"a<", "a"},
      {"a<col", "a"},
      {"a<color=#FF0", "a"},
      {"<b>a</", "[b]a"},
      {"<b>a</b", "[b]a"},
      {"a <x", "a <x"},
  };
  for (auto& [text, expected] : cases) EXPECT_EQ(shown(text), expected) << text;
}

TEST(RichText, EscapedTextsShowAsWritten) {
  for (const char* text : {"<b>me</b>", "<link=admin>", "<<b>>", "a <", "</color>x<sprite=a>"}) {
    // The italics around it must still end before the "!", even when the text itself ends in "<"
    // and touches the closing tag.
    std::string escaped = RichText::Escape(text);
    EXPECT_EQ(shown("<i>" + escaped + "</i>!"), "[i]" + std::string(text) + "!");
  }
}

}  // namespace
