// The parts of the kit, as views use them.
#include "base/Json.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/draw/Texture.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Scroll.h"
#include "engine/ui/Text.h"
#include "engine/ui/Toggle.h"
#include "support/Stage.h"

// Builds the JSON as a template on the canvas and renames its root, so that paths begin with
// "view" whatever the part calls itself. The frame lets sizes and looks settle before a test reads
// them. The JSON must be valid, as the result of reading it is used unchecked.
static Node& make(Stage& stage, const char* json) {
  Node& made = *Template::FromJson(*Json::Read(json), "view")->make(&stage.canvas());
  made.name = "view";
  stage.frame();
  return made;
}

TEST(Parts, ShowWhatTheDataSays) {
  Stage stage;
  Node& view = make(stage, R"({
    "rect": {"size": [1000, 1000]},
    "components": [{"type": "TieInDispatcher"}],
    "children": [
      {"use": "parts/buttonPrimary", "name": "okay", "bind": {"textKey": "textOkay", "tapKey": "callbackOkay"}},
      {"use": "parts/seal", "name": "seal", "rect": {"at": [300, 0]}, "bind": {"textKey": "count", "shownKey": "any"}}
    ]})");
  int taps = 0;
  auto data = std::make_shared<TieInDataSource>(Map{{"textOkay", "Yes, please"},
                                                    {"callbackOkay", Action([&] { ++taps; })},
                                                    {"count", 3},
                                                    {"any", false}});
  // The keys under "bind" name entries of this map: "okay" takes its label from "textOkay" and its
  // tap from "callbackOkay". The seal has a count of 3 to show, so it is the false under "any"
  // that hides it.
  view.get<TieInDispatcher>()->dispatch(data);
  stage.frame();
  EXPECT_EQ(stage.text("view/okay"), "Yes, please");
  stage.tap("view/okay");
  EXPECT_EQ(taps, 1);
  EXPECT_FALSE(view.find("seal")->shown());
}

TEST(Parts, ASealThatCountsNothingIsNotSeen) {
  Stage stage;
  stage.canvas();
  // The bare stage is the measure: a seal whose amount is an empty list must leave every pixel as
  // it was.
  const auto empty = stage.picture("noSeal.png")->pixels();
  make(stage, R"({"use": "parts/sealCount", "bind": {"amount": "[]"}})");
  EXPECT_TRUE(stage.picture("sealAtZero.png")->pixels() == empty);
}

TEST(Parts, DialogsGrowWithTheirContent) {
  Stage stage;
  Node& view = make(stage, R"({
    "use": "parts/dialog", "bind": {"title": "Hello"},
    "slots": {"body": [{"name": "content", "rect": {"size": [700, 300]}}],
              "buttons": [{"use": "parts/buttonPrimary", "name": "okay", "bind": {"text": "Okay"}}]}})");
  // The content's 300 is one term of the sum, 606 in all, so 200 more in the body must give
  // exactly 806.
  EXPECT_FLOAT_EQ(view.height(), 96 + 300 + 52 + 104 + 54);
  view.find("body/content")->setSize({700, 500});
  stage.frame();
  EXPECT_FLOAT_EQ(view.height(), 96 + 500 + 52 + 104 + 54);
  view.find("buttons/okay")->hide();
  stage.frame();
  // Hiding the only button takes away 52 and 104 together, which leaves 650: the row's gap goes
  // with the row.
  EXPECT_FLOAT_EQ(view.height(), 96 + 500 + 54) << "an empty row of buttons takes no room";
}

TEST(Parts, ButtonsShowThatTheyAreHeldOrOutOfUse) {
  Stage stage;
  Node& view = make(stage, R"({"use": "parts/buttonPrimary", "bind": {"text": "Play"}})");
  // Lets 0.3 seconds pass before the picture, so that a change of look has come to rest and whole
  // pictures can be compared for equality.
  auto look = [&] {
    stage.run(0.3f);
    return stage.picture("button.png")->pixels();
  };
  for (const char* by : {"the label", "the art"}) {
    // Each round leaves only one of the two in sight, so a difference between pictures must come
    // from that one. The comparison needs a std::string, as two bare char pointers would be
    // compared by address.
    const bool hasLabel = by == std::string("the label");
    view.find("content")->show(hasLabel);
    view.get<Image>()->setAlpha(hasLabel ? 0 : 1);
    const auto atRest = look();
    stage.press("view");
    const auto held = look();
    EXPECT_TRUE(held != atRest) << by;
    stage.lift();
    // Letting go must restore the very same pixels. The later comparisons rely on it, since they
    // measure against this one picture at rest.
    EXPECT_TRUE(look() == atRest) << by;
    view.get<Button>()->setInteractable(false);
    const auto unusable = look();
    EXPECT_TRUE(unusable != atRest && unusable != held) << by;
    view.get<Button>()->setInteractable(true);
    EXPECT_TRUE(look() == atRest) << by;
  }
}

// Reads the first of the four bytes of a pixel, at a point in units of a canvas 1080 wide, with y
// counted from the bottom. In a picture 540 wide the scale is 0.5, so (540, 960) is column 270 of
// row 480, at index (480 * 540 + 270) * 4.
static int lightAt(Stage& stage, float x, float y) {  // 0 to 255
  const auto picture = stage.picture("part.png");
  const float scale = float(picture->width()) / 1080;
  return int(
      picture->pixels()[(size_t(y * scale) * size_t(picture->width()) + size_t(x * scale)) * 4]);
}

TEST(Parts, ListsFadeAwayWhereMoreFollows) {
  Stage stage;
  Node& view = make(stage, R"({"use": "parts/list", "slots": {"content": [
    {"name": "long", "rect": {"size": [900, 2000]}, "components": [{"type": "Image"}]}]}})");
  auto lightAtHeight = [&](float height) { return lightAt(stage, 540, height); };
  // The samples lie 15 units inside the list's ends, at heights 1345 and 575. At first the list
  // stands at its top, so only the lower end has more to follow and is dimmed.
  const float middle = 960, half = 400;
  EXPECT_EQ(lightAtHeight(middle + half - 15), 255);
  EXPECT_LT(lightAtHeight(middle - half + 15), 100);
  // Halfway down there is more in both directions, so both ends fade while the middle keeps its
  // full light.
  view.get<Scroll>()->setNormalised({0, 0.5f});
  EXPECT_LT(lightAtHeight(middle + half - 15), 100);
  EXPECT_LT(lightAtHeight(middle - half + 15), 100);
  EXPECT_EQ(lightAtHeight(middle), 255);
}

TEST(Parts, LongLabelsShrinkInsideTheirButtons) {
  Stage stage;
  Node& view = make(stage, R"({"use": "parts/buttonPrice",
    "bind": {"text": "Herausforderung annehmen", "icon": "icons/currency/coin"}})");
  const Text& label = *view.find("content/label")->get<Text>();
  // This leaves 126 for the label; the 60 is the icon's width, checked below. The hundredth allows
  // for float rounding.
  EXPECT_LE(label.node().width(), 236 - 36 - 14 - 60 + 0.01f);
  // The component keeps the size it was asked for; the shrunken one is found in its layout.
  EXPECT_LT(label.layout().fontSize(), label.fontSize());
  EXPECT_FLOAT_EQ(view.find("content/icon")->width(), 60);
}

TEST(Parts, BarsAreAsFullAsTheySay) {
  Stage stage;
  // The bar is centred at 540 and spans 140 to 940, so half a fill from the left ends at 540. The
  // samples at 340 and 740 lie well to either side of that.
  make(stage, R"({"rect": {"size": [800, 60]}, "components": [
    {"type": "Image", "sprite": "progress_fill_marigold", "kind": "FromLeft", "fill": 0.5}]})");
  const int ground = lightAt(stage, 20, 960);
  EXPECT_GT(lightAt(stage, 540 - 200, 960), ground + 50);
  EXPECT_EQ(lightAt(stage, 540 + 200, 960), ground);
}

TEST(Parts, WhatIsCroppedTwiceStaysInsideBothFrames) {
  Stage stage;
  // The outer frame spans 340 to 740 across and 760 to 1160 in height, the inner one 440 to 640
  // and 360 to 1560. Height 1260 is thus inside the inner frame only, and x = 690 inside the outer
  // one only, so each sample fails if the other crop is forgotten.
  make(stage, R"({"rect": {"size": [400, 400]}, "components": [{"type": "Crop"}], "children": [
    {"name": "list", "rect": {"size": [200, 1200]}, "components": [{"type": "Crop"}], "children": [
      {"name": "sheet", "rect": {"size": [1000, 1200]}, "components": [{"type": "Image"}]}]}]})");
  const int ground = lightAt(stage, 20, 960);
  EXPECT_GT(lightAt(stage, 540, 960), ground);
  EXPECT_EQ(lightAt(stage, 540, 960 + 300), ground) << "above the outer one";
  EXPECT_EQ(lightAt(stage, 540 + 150, 960), ground) << "beside the inner one";
}

TEST(Parts, ASwitchOutOfUseIsPaleAndStaysAsItIs) {
  Stage stage;
  Node& view = make(stage, R"({"use": "parts/toggle"})");
  auto& toggle = view.need<Toggle>();
  const bool before = toggle.on();
  stage.tap("view");
  EXPECT_NE(toggle.on(), before);
  toggle.setInteractable(false);
  // The same tap switched it a moment ago. Now it must do nothing, so the value still differs from
  // the one at the start.
  stage.tap("view");
  EXPECT_NE(toggle.on(), before);
  EXPECT_LT(view.need<Image>().alpha(), 1);
}
