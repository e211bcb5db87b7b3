/*
 * Runs text fields and a drop-down made from the game's templates through taps, keys, inserted
 * text and composition. Tests act either through the stage, as a finger would, or directly on the
 * field, and compare two things that can differ: what the field holds and what its text node
 * shows. Positions in the text count bytes, while the limit counts UTF-16 units.
 */
#include "engine/ui/InputField.h"

#include "engine/draw/Texture.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/system/Device.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "support/Stage.h"

using Key = InputField::Key;

static InputField& makeField(Stage& stage, const char* part = "parts/input") {
  Node* node = Resources::Get<Template>(part)->make(&stage.canvas());
  node->name = "field";
  // The frame lays the new field out before a test taps it or draws it.
  stage.frame();
  return *node->get<InputField>();
}

TEST(InputField, IsWrittenInFromTapToReturn) {
  Stage stage;
  InputField& field = makeField(stage);
  std::string said;
  field.changed.listen(nullptr, [&](const std::string& text) { said += "changed " + text + ";"; });
  field.submitted.listen(nullptr,
                         [&](const std::string& text) { said += "submitted " + text + ";"; });
  field.ended.listen(nullptr, [&](const std::string& text) { said += "ended " + text + ";"; });

  EXPECT_TRUE(stage.node("field/area/hint").shown());
  stage.tap("field");
  ASSERT_TRUE(field.focused());
  field.insert("Mi");
  // A field of one line turns the line break into a space, which also shows up in the change it
  // reports.
  field.insert("ra\n");
  EXPECT_EQ(stage.text("field/area/text"), "Mira ");
  // A hidden node is not found, so the hint is gone as soon as there is text.
  EXPECT_FALSE(Scene::Find("field/area/hint"));
  field.press(Key::Backspace);
  field.press(Key::Enter);
  stage.tap(Vector{100, 100});  // beside it
  EXPECT_FALSE(field.focused());
  // Backspace reports a change and Enter does not; the end is told once, after the submission.
  EXPECT_EQ(said, "changed Mi;changed Mira ;changed Mira;submitted Mira;ended Mira;");
}

TEST(InputField, ShowsThatItIsWrittenInAndItsCaretBlinks) {
  Stage stage;
  InputField& field = makeField(stage);
  auto look = [&](float seconds) {
    stage.run(seconds);
    return stage.picture("field.png")->pixels();
  };
  const auto atRest = look(0.1f);
  field.focus();
  // The two are taken in this order, 0.1 and 0.6 seconds after the focus, one with the caret lit
  // and one with it dark.
  const auto withCaret = look(0.1f), without = look(0.5f);
  EXPECT_TRUE(withCaret != without);
  // Even while the caret is dark, something else has to show the focus.
  EXPECT_TRUE(without != atRest);
}

TEST(InputField, MovesAndErasesWholeCharacters) {
  Stage stage;
  InputField& field = makeField(stage);
  // The pair of faces is two emoji and a joiner, 11 bytes, and the accented letter is two code
  // points, 3 bytes. One Backspace takes away one such whole.
  field.setText("one two 👩‍👧e\u0301");
  field.focus();
  EXPECT_EQ(field.caret(), field.text().size());
  field.press(Key::Backspace);
  field.press(Key::Backspace);
  EXPECT_EQ(field.text(), "one two ");
  // With both flags Left selects back over a whole word and the space behind it.
  field.press(Key::Left, true, true);
  EXPECT_EQ(field.selected(), "two ");
  field.press(Key::Cut);
  field.press(Key::Home);
  field.press(Key::Paste);
  EXPECT_EQ(field.text(), "two one ");
  field.press(Key::End);
  field.press(Key::Left, true, true);
  field.press(Key::Backspace);
  EXPECT_EQ(field.text(), "two ") << "only what was selected";
  field.press(Key::All);
  field.insert("x");
  EXPECT_EQ(field.text(), "x");
}

TEST(InputField, AFingerSelectsAndEnterWritesALineWhereThereAreSeveral) {
  Stage stage;
  InputField& field = makeField(stage);
  field.setText("one");
  field.focus();
  stage.press("field");  // right of the text
  // Drags to the far left, past the first letter, so all three are selected.
  stage.moveTo(Vector{10, stage.node("field").toScreen().y});
  stage.lift();
  EXPECT_EQ(field.selected(), "one");

  InputField& letter = makeField(stage, "parts/inputLines");
  letter.focus();
  letter.insert("one");
  letter.press(Key::Enter);
  letter.insert("two");
  EXPECT_EQ(letter.text(), "one\ntwo");
}

TEST(InputField, KeepsItsLimitInUtf16Units) {
  Stage stage;
  InputField& field = makeField(stage);
  field.setLimit(5);
  field.focus();
  field.insert("abc");
  // Three units are used, so one face fits and the second is dropped whole rather than cut in two.
  field.insert("😀😀");  // two units each
  EXPECT_EQ(field.text(), "abc😀");
  // Takes the place of "abc"; the face keeps its two units, which leaves room for three digits.
  field.select(0, 3);
  field.insert("12345\xF0\x9F");  // half a character
  EXPECT_EQ(field.text(), "123😀");
  field.editable = false;
  field.insert("9");
  EXPECT_EQ(field.text(), "123😀");
}

TEST(InputField, ShowsWhatIsBeingComposed) {
  Stage stage;
  InputField& field = makeField(stage);
  field.focus();
  field.insert("ab");
  field.press(Key::Left);
  // Composed letters are shown at the caret but are not yet part of the text; the insert below
  // takes their place.
  field.compose("に");
  EXPECT_EQ(stage.text("field/area/text"), "aにb");
  EXPECT_EQ(field.text(), "ab");
  field.insert("日");
  EXPECT_EQ(field.text(), "a日b");

  // It takes the place of a selection; a touch beside it finds the letters that are really there.
  field.select(4, 0);
  field.compose("にほん");
  EXPECT_EQ(stage.text("field/area/text"), "にほんb");
  Node& line = stage.node("field/area/text");
  // The right end of what is shown lies beyond the real text, which is just "b" by now. The caret
  // must land behind it, so the next letter makes "bc".
  stage.tap(line.toScreen(line.toWorld({line.rect().right(), line.rect().centre().y})));
  field.insert("c");
  EXPECT_EQ(field.text(), "bc");
  field.compose("한");
  field.blur();
  EXPECT_EQ(field.text(), "bc한") << "what is seen counts as written";
  field.setText("bc");
  field.focus();
  field.editable = false;
  field.compose("に");
  EXPECT_EQ(stage.text("field/area/text"), "bc");
}

// A phone's keyboard comes only with a touch.
TEST(InputField, ATapOnAPhoneLeavesASuggestionSelectedButNothingElse) {
  Stage stage;
  Device::Platform = Device::Kind::Android;
  InputField& field = makeField(stage);
  field.setText("one two");
  // The field already has the focus, so the taps below test the selection and not the focusing.
  field.focus();
  field.select(0, 3);
  stage.tap("field");
  EXPECT_EQ(field.selected(), "");
  // The whole text selected is the one selection that a tap leaves as it is; the part selected
  // before was cleared.
  field.press(Key::All);
  stage.tap("field");
  EXPECT_EQ(field.selected(), "one two");
}

TEST(DropDown, OffersItsOptions) {
  Stage stage;
  Node* node = Resources::Get<Template>("parts/dropDown")->make(&stage.canvas());
  node->name = "issue";
  auto& choice = *node->get<DropDown>();
  choice.setOptions({"first", "second", "third"});
  int chosen = -1;
  choice.changed.listen(nullptr, [&](int position) { chosen = position; });
  stage.frame();
  stage.tap("issue");
  ASSERT_TRUE(choice.isOpen());
  // The lines of the opened list are laid out in this frame, before one is tapped.
  stage.frame();
  Node& lines = stage.node("issue/list/lines");
  ASSERT_EQ(lines.count(), 3u);
  stage.tap(lines.child(2)->toScreen());
  EXPECT_EQ(chosen, 2);
  EXPECT_EQ(stage.text("issue/label"), "third");
  EXPECT_FALSE(choice.isOpen());
  stage.tap("issue");
  stage.frame();
  // The reference dates from the first opening, so the list must outlive being closed. The
  // background is visible on the chosen line alone.
  for (Node* line : lines.children())
    EXPECT_EQ(line->get<Image>()->alpha() > 0, line->below<Text>()->text() == "third");
  // A tap beside the list closes it and keeps the choice.
  stage.tap(Vector{20, 20});
  EXPECT_FALSE(choice.isOpen());
  EXPECT_EQ(choice.position(), 2);
}
