/*
 * Tests the setting of text: direction, line breaks, cutting, alignment, fitting of sizes,
 * drawing, links and carets. A layout is built from a text, a form and a rectangle, and then asked
 * for its lines, letters or quads. Expected widths are mostly measured with other layouts rather
 * than written as numbers, so the tests depend little on the fonts. Positions in a text are byte
 * offsets, and y grows upwards.
 */
#include "engine/text/TextLayout.h"

#include <gtest/gtest.h>

#include "engine/text/GlyphAtlas.h"

namespace {

// The letters of the first line as they stand from left to right.
std::string seen(const TextLayout& layout) {
  std::vector<TextLayout::Character> letters = layout.characters();
  // Letters without width, such as marks that are not drawn, would only disturb the order from
  // left to right.
  std::erase_if(letters, [](auto& letter) { return letter.line != 0 || letter.place.width <= 0; });
  std::stable_sort(letters.begin(), letters.end(),
                   [](auto& a, auto& b) { return a.place.x < b.place.x; });
  std::string result;
  for (auto& letter : letters) result += layout.text().substr(letter.from, letter.to - letter.from);
  return result;
}

TextForm form(bool wrap = false) {
  TextForm form;
  form.wrap = wrap;
  return form;
}

TEST(TextLayout, SetsEachScriptInItsDirection) {
  // The number after the Hebrew word stands to its left, as that direction asks, but its digits
  // still read 12.
  EXPECT_EQ(seen(TextLayout("ab אבג 12 cd", form(), {})), "ab 12 גבא cd");
  EXPECT_EQ(seen(TextLayout("אב cd!", form(), {})),
            "!cd בא");  // begins in Hebrew, so the whole line runs to the left
}

// French sets them before "!" and ":", and inside its quotation marks.
TEST(TextLayout, FixedBlanksHoldWordsTogetherInEveryFont) {
  for (const char* style : {"title", "body", "lead"}) {
    TextForm french = form(true);
    french.style = Theme::App().text(style);
    // A word's width serves as the measure: the blank must be visible, yet narrower than half a
    // word.
    const float word = TextLayout("mot", french, {}).size().x;
    for (const std::string blank : {"\u202F", "\u00A0"}) {
      const std::string text = "mot mot" + blank + "!";
      const TextLayout whole(text, french, {}), plain("mot mot!", french, {});
      EXPECT_EQ(whole.fontSize(), plain.fontSize()) << "a blank changes no face";
      EXPECT_EQ(whole.size().y, plain.size().y);
      EXPECT_GT(whole.size().x, plain.size().x + 1);
      EXPECT_LT(whole.size().x, plain.size().x + word / 2);
      // This is the width without the blank, so the text is slightly too long and must break. "mot
      // " takes 4 bytes, so a second line from 4 means the break came at the ordinary space.
      const TextLayout narrow(text, french, {0, 0, plain.size().x, 0});
      ASSERT_EQ(narrow.lines().size(), 2u) << style;
      EXPECT_EQ(narrow.lines()[1].from, 4u) << "the last word goes along with its sign";
    }
  }
}

TEST(TextLayout, BreaksLinesWhereAReaderWould) {
  // Each case gives the text, a piece whose width is the room allowed, and the second line
  // expected. With room for "well-k" the break falls after the hyphen; an opening bracket does not
  // end a line but moves down with its word.
  const std::tuple<std::string, std::string, const char*> cases[] = {
      {"well-known", "well-k", "known"},
      {"你好吗？再见", "你好吗", "吗？再见"},  // no line begins with a question mark
      {"你好「再见」", "你好「", "「再见」"},
      {"one two", "one t", "two"}};
  for (const auto& [text, room, second] : cases) {
    // The extra 1 keeps rounding from pushing the last letter out.
    const float width = TextLayout(room, form(), {}).size().x + 1;
    const TextLayout layout(text, form(true), {0, 0, width, 0});
    ASSERT_GT(layout.lines().size(), 1u) << text;
    EXPECT_EQ(text.substr(layout.lines()[1].from), second);
  }
}

// The quads of a text, from the lowest, by their colours.
static std::string drawn(std::string_view text, TextForm how, Rect place = {}) {
  // Pure colours make each layer recognisable from its vertices: red for faces, green for
  // outlines, blue for shadows.
  how.style.colour = {1, 0, 0, 1};
  how.style.outlineColour = {0, 1, 0, 1};
  how.style.shadowColour = {0, 0, 1, 1};
  TextLayout layout(text, how, place);
  // The letters are asked for once before the atlas finishes its work, and the quads are read only
  // after that.
  layout.geometry();
  GlyphAtlas::App().finish();
  std::string result;
  const auto& corners = layout.geometry().vertices();
  // Four vertices make a quad, so the first of each four stands for it.
  for (size_t i = 0; i < corners.size(); i += 4) {
    const Geometry::Vertex& low = corners[i];
    const bool leans = corners[i + 1].x > low.x;
    // Red and green together mean white, that is, a picture with its own colours. A red quad
    // counts as leaning when its second corner lies to the right of its first.
    result += low.r && low.g ? 'w' : low.g ? 'o' : low.b ? 's' : leans ? '/' : 'f';
  }
  return result;
}

TEST(TextLayout, DrawsEachLetterInItsStyleAboveItsOutlineAndShadow) {
  TextForm rich = form();
  EXPECT_EQ(drawn("ab", rich), "ff");
  EXPECT_EQ(drawn("a<i>b</i>", rich), "f/");
  EXPECT_EQ(drawn("<u>a</u>", rich), "ff") << "with its line";
  EXPECT_EQ(drawn("a\u2764", rich), "fw") << "an emoji has its own colours";
  EXPECT_GT(TextLayout("<b>mom</b>", rich, {}).size().x, TextLayout("mom", rich, {}).size().x);
  rich.cut = true;
  const float room = TextLayout("ab…", rich, {}).size().x + 1;
  EXPECT_EQ(drawn("abcdefgh", rich, {0, 0, room, 0}), "fff") << "two letters and the dots";
  rich.style.outline = 3;
  rich.style.shadow = {0, -4};
  // Shadows come first, then outlines, then faces, so that no letter's shadow falls on its
  // neighbour's face.
  EXPECT_EQ(drawn("ab", rich), "ssooff");
}

TEST(TextLayout, NoLetterIsASentenceWide) {
  // This single character holds a whole phrase and is drawn very wide in many fonts.
  const TextLayout wide("\uFDFD", form(), {});
  EXPECT_LE(wide.size().x, 2.1f * wide.fontSize());
}

TEST(TextLayout, CutsBetweenTextElementsOnly) {
  // Three emoji tied by two joiners make one visible sign of 3 * 4 + 2 * 3 = 18 bytes. A cut
  // inside it would leave a piece of another length.
  const std::string family = "👨‍👩‍👧", text = "Jo " + family + family + family + family;
  TextForm cut = form();
  cut.cut = true;
  for (float width = 60; width < 240; width += 10) {
    TextLayout layout(text, cut, {0, 0, width, 50});
    EXPECT_LE(layout.size().x, width + 0.1f);
    for (auto& character : layout.characters())
      EXPECT_TRUE((character.to - character.from) == 1 ||
                  character.to - character.from == family.size());
  }
  // Two lines fit, and the second one ends the text.
  cut.wrap = true;
  TextLayout two("one two three four five six seven eight nine ten", cut, {0, 0, 200, 95});
  EXPECT_EQ(two.lines().size(), 2u);
  EXPECT_LE(two.size().x, 200.1f);
  // What follows a line break counts, too.
  TextLayout one("first\nsecond", cut, {0, 0, 300, 50});
  EXPECT_EQ(one.lines().size(), 1u);
  EXPECT_GT(one.size().x, TextLayout("first", form(), {}).size().x + 10);
}

TEST(TextLayout, SurvivesAnyBytes) {
  // Broken and cut-off UTF-8, line separators, a lone joiner and a lone accent. The test has no
  // expectations; it passes if nothing crashes or hangs.
  for (std::string text :
       {"\xFF", "a\xE4", "\xF0\x9F\x98", "x\r\n\t\u2029y\u200D", "\u0301", "\n\n", " "}) {
    TextForm cut = form(true);
    cut.cut = true;
    for (Rect place : {Rect{}, {0, 0, 1, 1}, {0, 0, 50, 50}}) {
      // The length is given because a zero byte would otherwise end the literal. The 99 below lies
      // behind the end of these texts.
      TextLayout layout(text + std::string("\0b", 2), cut, place);
      layout.geometry();
      layout.caret(99);
      layout.marked(0, 99);
    }
  }
}

TEST(TextLayout, AlignsInsideItsRectangle) {
  for (int i = 0; i < 9; i++) {
    TextForm aligned = form();
    // The values must run row by row from the top left: i % 3 is the column and i / 3 the row. For
    // 4, half of the free space lies on each side.
    aligned.alignment = Alignment(i);
    TextLayout layout("Hi", aligned, {100, 200, 300, 400});
    Rect line = layout.lines()[0].place;
    EXPECT_NEAR(line.x, 100 + (300 - line.width) * float(i % 3) / 2, 0.1f) << i;
    EXPECT_NEAR(line.y, 200 + (400 - line.height) * (1 - float(i / 3) / 2), 0.1f) << i;
  }
}

TEST(TextLayout, TakesTheLargestSizeThatFits) {
  TextForm fitting = form();
  fitting.smallest = 20;
  fitting.largest = 60;
  EXPECT_EQ(TextLayout("Hi", fitting, {0, 0, 500, 100}).fontSize(), 60);
  // The smallest size holds even where the text still does not fit.
  EXPECT_EQ(TextLayout("A much longer text than fits", fitting, {0, 0, 100, 100}).fontSize(), 20);
  for (bool wrap : {false, true}) {
    fitting.wrap = wrap;
    TextLayout layout("Somewhat longer", fitting, {0, 0, 260, 70});
    EXPECT_GT(layout.fontSize(), 20);
    EXPECT_LT(layout.fontSize(), 60);
    EXPECT_LE(layout.size().x, 260.1f);
    EXPECT_LE(layout.size().y, 70.1f);
  }
}

TEST(TextLayout, FindsLinksWhereTheyAreDrawn) {
  TextLayout layout("go <link=shop|3>there now</link> ok", form(true), {0, 0, 130, 300});
  ASSERT_GT(layout.lines().size(), 1u);
  for (auto& character : layout.characters()) {
    if (character.place.width <= 0) continue;
    // Without its tags the text is "go there now ok", and the link covers the bytes from 3 to 12.
    bool linked = character.from >= 3 && character.to <= 12;
    EXPECT_EQ(layout.linkAt(character.place.centre()), linked ? "shop|3" : "") << character.from;
  }
  EXPECT_EQ(layout.linkAt({-5, 0}), "");
}

TEST(TextLayout, CaretsAndSelectionsFollowTheLetters) {
  // Hebrew letters take two bytes each: the first begins at 4, the second at 6. The first line
  // break is at 10, x at 11 and the end at 13. A height of 190 lies in the top line.
  TextLayout layout("abc אבג\nx\n", form(), {0, 0, 600, 200});
  // Each place for the caret is found again where it is drawn, left and right of the text as well.
  for (size_t place : {0, 1, 2, 3})
    EXPECT_EQ(layout.placeAt({layout.caret(place).x + 0.1f, 190}), place);
  EXPECT_GT(layout.caret(4).x, layout.caret(6).x);  // Hebrew runs to the left
  EXPECT_EQ(layout.placeAt({-100, 190}), 0u);
  // Behind the last line break stands an empty line.
  EXPECT_LT(layout.caret(13).y, layout.caret(11).y);
  EXPECT_EQ(layout.caret(13).x, 0);
  EXPECT_EQ(layout.marked(0, 10).size(), 1u);
  // "c " and the first Hebrew letter, which is the rightmost.
  EXPECT_EQ(layout.marked(2, 6).size(), 2u);
  // One rectangle for each of the two lines touched.
  EXPECT_EQ(layout.marked(0, 12).size(), 2u);

  TextLayout empty("", form(), {10, 0, 100, 50});
  EXPECT_EQ(empty.size(), Vector{});
  EXPECT_EQ(empty.caret(0).x, 10);
  // Even without letters the caret has a height, so an empty field can show it.
  EXPECT_GT(empty.caret(0).height, 20);
}

TEST(TextLayout, OneMissingLetterChangesTheFaceOfTheWholeText) {
  TextForm title = form();
  title.style = Theme::App().text("title");
  EXPECT_EQ(TextLayout("Größe 12 €", title, {}).fontSize(), title.style.size);
  // The title's face has no Ω, so the whole text, not just that letter, moves to another face at
  // nine tenths of the size.
  EXPECT_FLOAT_EQ(TextLayout("Große Ω", title, {}).fontSize(), title.style.size * 0.9f);
}

TEST(TextLayout, BearsARectangleWithoutRoomForALetter) {
  TextForm plain = form(true);
  // Tags count as plain letters here, which makes the text longer. Narrower than a letter, the
  // layout must still move on with every line instead of trying the same one forever.
  plain.rich = false;
  for (float width : {0.5f, 1.f, 2.f, 4.f})
    EXPECT_GT(TextLayout("رحبا <size=60><br>رحبا <br>Wort \u0301رحبا ", plain, {0, 0, width, 0})
                  .lines()
                  .size(),
              3u);
}

}  // namespace
