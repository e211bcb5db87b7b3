/*
 * Builds small node trees, lets the stage run a frame so that canvases and layout components do
 * their work, and compares the resulting sizes and places with sums done by hand. Trees come from
 * JSON through make(), as templates would, or from nodes added in code. A size or text changed
 * afterwards shows only once another frame has passed. Places are centres relative to the parent's
 * centre, with y upwards.
 */
#include "engine/ui/Layout.h"

#include "base/Json.h"
#include "engine/scene/Template.h"
#include "engine/system/Screen.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Text.h"
#include "support/Stage.h"

static Node& make(const char* json, Node& parent) {
  return *Template::FromJson(*Json::Read(json), "test")->make(&parent);
}

TEST(Canvas, FillsEveryScreenInReferenceUnits) {
  struct Case {
    float width, height, match;
    Vector canvas;
  };
  // With match 1 the height is 1920 units and the width follows: 1536 * 1920 / 2048 = 1440. With
  // match 0 the width is 1080 and the height follows: 2535 * 1080 / 1170 = 2340.
  const Case cases[]{{1080, 1920, 1, {1080, 1920}},
                     {540, 960, 1, {1080, 1920}},    // a small window
                     {1170, 2535, 0, {1080, 2340}},  // 9:19.5
                     {1536, 2048, 1, {1440, 1920}},  // a tablet
                     {1920, 1080, 1, {3413.333f, 1920}}};
  for (const Case& one : cases) {
    Stage stage;
    stage.screen(one.width, one.height);
    auto& pixels = stage.canvas().add<Canvas>();
    Node& other = Node::Make("other");
    auto& seen = other.add<Canvas>();
    seen.kind = Canvas::Kind::Camera;
    seen.camera = Camera::Main();
    pixels.match = seen.match = one.match;
    stage.frame();
    // Both kinds of canvas have to agree in size and put their upper right corner exactly on the
    // screen's.
    for (Canvas* canvas : {&pixels, &seen}) {
      EXPECT_NEAR(canvas->node().sizeDelta().x, one.canvas.x, 0.01f);
      EXPECT_NEAR(canvas->node().sizeDelta().y, one.canvas.y, 0.01f);
      Vector corner = canvas->node().toScreen(canvas->node().corners()[2]);  // the upper right one
      EXPECT_NEAR(corner.x, Screen::Width, 0.01f);
      EXPECT_NEAR(corner.y, Screen::Height, 0.01f);
    }
  }
}

TEST(Layout, WhatIsLeftForTheLastRowStandsInItsMiddle) {
  Stage stage;
  // Three cells and two gaps fill the 320. The two left over take 210, so their centres lie 55 to
  // either side of the middle.
  Node& grid = make(R"({"rect": {"size": [320, 400]},
    "components": [{"type": "CentredGrid", "cell": [100, 100], "spacing": [10, 10], "columns": 3}],
    "children": [{"rect": {}}, {"rect": {}}, {"rect": {}}, {"rect": {}}, {"rect": {}}]})",
                    stage.canvas());
  stage.frame();
  std::vector<float> places;
  for (const Node* child : grid.children()) places.push_back(child->position().x);
  EXPECT_EQ(places, (std::vector<float>{-110, 0, 110, -55, 55}));
}

TEST(Layout, ANameStaysOnItsLine) {
  Stage stage;
  for (bool oneLine : {true, false}) {
    // In the raw string the line break is JSON's escape, so the text holds a real one after
    // reading.
    Node& name = make(
        R"({"rect": {"size": [400, 100]}, "components": [{"type": "Text", "text": "Ann\nB."}]})",
        stage.canvas());
    // Set by its name through the type's description, as a template would do it.
    Text::Info().field("oneLine")->set(*name.get<Text>(), oneLine);
    EXPECT_EQ(name.get<Text>()->layout().lines().size(), oneLine ? 1u : 2u);
  }
}

TEST(Layout, ListsGrowWithTheirTextsAndRestCostsNothing) {
  Stage stage;
  Node& list = make(R"({
    "rect": {"size": [400, 100]},
    "components": [{"type": "Column", "padding": [10, 20, 30, 40], "spacing": 5, "controlsWidth": true,
                    "controlsHeight": true, "fitHeight": true}],
    "children": [
      {"name": "first", "rect": {}, "components": [{"type": "Text", "text": "short"}]},
      {"name": "row", "rect": {}, "components": [{"type": "Row", "spacing": 8, "controlsWidth": true}],
       "children": [{"name": "icon", "rect": {"size": [60, 60]}, "components": [{"type": "LayoutElement", "size": [60, 60]}]},
                    {"name": "rest", "rect": {"size": [10, 50]}, "components": [{"type": "LayoutElement", "flexible": 1}]}]},
      {"name": "hidden", "hidden": true, "rect": {"size": [10, 999]}}
    ]})",
                    stage.canvas());
  stage.frame();
  auto& text = *list.find("first")->get<Text>();
  const float line = list.find("first")->height();
  // Upper padding 30, the text, a gap of 5, the row as high as its icon, lower padding 40. The
  // hidden child adds neither its 999 nor a gap.
  EXPECT_FLOAT_EQ(list.height(), 30 + line + 5 + 60 + 40);
  // Down from the upper edge, then half the row's 60 to reach its centre.
  EXPECT_FLOAT_EQ(list.find("row")->position().y, list.rect().top() - 30 - line - 5 - 30);

  text.setText("so long that it takes more than the one line that was there before");
  stage.frame();
  // The paddings of 10 and 20 to the sides leave 370, and at that width the longer text wraps and
  // pushes the list's height up.
  EXPECT_FLOAT_EQ(list.find("first")->width(), 370);
  EXPECT_GT(list.find("first")->height(), line * 1.9f);
  EXPECT_FLOAT_EQ(list.height(), 30 + list.find("first")->height() + 5 + 60 + 40);

  // The counter stands still over frames in which nothing changes, and moves again once a child is
  // shown.
  const int before = Layout::Count;
  stage.frame(3);
  EXPECT_EQ(Layout::Count, before);

  list.find("hidden")->show();
  stage.frame();
  EXPECT_GT(Layout::Count, before);
}

TEST(Layout, SharesTheRestByWeight) {
  Stage stage;
  Node& row = make(R"({
    "rect": {"size": [500, 100]},
    "components": [{"type": "Row", "spacing": 10, "controlsWidth": true, "controlsHeight": true}],
    "children": [
      {"name": "a", "rect": {}, "components": [{"type": "LayoutElement", "size": [100, 40]}]},
      {"name": "b", "rect": {}, "components": [{"type": "LayoutElement", "flexible": [1, 1]}]},
      {"name": "c", "rect": {}, "components": [{"type": "LayoutElement", "flexible": [2, 0], "size": [20, 30]}]}
    ]})",
                   stage.canvas());
  stage.frame();
  EXPECT_FLOAT_EQ(row.find("a")->width(), 100);
  // Of 500, two gaps take 20 and the sizes asked for 100 + 20, which leaves 360. Weights 1 and 2
  // share it: b gets 120, c its own 20 and 240 more.
  EXPECT_FLOAT_EQ(row.find("b")->width(), 120);
  EXPECT_FLOAT_EQ(row.find("c")->width(), 260);
  // The second weight is for the height: b stretches to the full 100, while c with 0 keeps its 30.
  EXPECT_FLOAT_EQ(row.find("b")->height(), 100);
  EXPECT_FLOAT_EQ(row.find("c")->height(), 30);
}

TEST(Layout, CentresGroupsThatGrow) {
  Stage stage;
  // The row's pivot is at its left edge, so growing to 300 would shift its centre if the column
  // did not place it by the new width.
  Node& column = make(R"({
    "rect": {"size": [500, 400]},
    "components": [{"type": "Column", "alignment": "Upper"}],
    "children": [{"name": "row", "rect": {"pivot": [0, 0.5]}, "components": [{"type": "Row", "fitWidth": true}],
      "children": [{"rect": {"size": [150, 50]}}, {"rect": {"size": [150, 50]}}]}]})",
                      stage.canvas());
  stage.frame();
  EXPECT_FLOAT_EQ(column.find("row")->width(), 300);
  EXPECT_EQ(column.find("row")->centre(), column.toWorld({0, 150}));
}

TEST(Layout, GridsFillRowsFromTheTopLeft) {
  Stage stage;
  Node& grid = make(R"({
    "rect": {"size": [330, 10]},
    "components": [{"type": "Grid", "cell": [100, 50], "spacing": [10, 20], "fitHeight": true}]})",
                    stage.canvas());
  for (int i = 0; i < 4; ++i) Node::Make("cell", &grid).makeElement();
  stage.frame();
  // Three cells and two gaps need 320 of the 330, so four cells make two rows: 50 + 20 + 50.
  EXPECT_FLOAT_EQ(grid.height(), 120);
  // The row starts at the left edge, -165, and the spare 10 stay on the right: -165 + 220 + 50 =
  // 105.
  EXPECT_EQ(grid.child(2)->position(), (Vector{105, 35}));
  EXPECT_EQ(grid.child(3)->position(), (Vector{-115, -35}));
}

TEST(Layout, TheLastRowOfAGridHasNoHole) {
  Stage stage;
  Node& grid = make(R"({
    "rect": {"size": [320, 10]},
    "components": [{"type": "Grid", "cell": [100, 50], "spacing": [10, 20], "columns": 3, "loneHeight": 30, "fitHeight": true}]})",
                    stage.canvas());
  for (int i = 0; i < 4; ++i) Node::Make("cell", &grid).makeElement();
  stage.frame();
  // The fourth cell is alone in its row, so it takes the full width and the lone height: 50 + 20 +
  // 30.
  EXPECT_EQ(grid.height(), 100);
  EXPECT_EQ(grid.child(3)->rect().width, 320);
  EXPECT_EQ(grid.child(3)->rect().height, 30);
  Node::Make("cell", &grid).makeElement();
  stage.frame();
  // With two in the last row the normal cell height is back, and the two share the width: (320 -
  // 10) / 2 = 155.
  EXPECT_EQ(grid.height(), 120);
  for (size_t place : {3, 4}) EXPECT_EQ(grid.child(place)->rect().width, 155);
  // From the left edge: -160 + 155 + 10 + 77.5.
  EXPECT_EQ(grid.child(4)->position().x, 82.5f);
}
