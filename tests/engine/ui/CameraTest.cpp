/*
 * Checks how a camera maps the world to the screen and back, which colliders a ray meets, and
 * which of two overlapping sprites is seen. The first two compare numbers straight from the calls,
 * while the last draws a picture and reads its middle pixel. Stages are built per test, in the
 * last one per case, so that nothing drawn before lies in the picture.
 */
#include "engine/ui/Camera.h"

#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/ui/Collider.h"
#include "engine/ui/SpriteRenderer.h"
#include "support/Stage.h"

TEST(Camera, SeesThePlaneAtZeroAlikeInBothProjections) {
  Stage stage;
  Node& node = Node::Make("camera");
  node.setPosition({0, 0, -10});
  auto& camera = node.add<Camera>();
  camera.main = true;
  for (bool orthographic : {true, false}) {
    camera.orthographic = orthographic;
    // Eleven units up is the upper edge in both projections, so 22 units fill the 1920 pixels at z
    // 0. The third value is the distance from the camera, 0 - (-10).
    Vector top = camera.worldToScreen({0, 11, 0});
    EXPECT_NEAR(top.x, 540, 0.1f);
    EXPECT_NEAR(top.y, 1920, 0.2f);
    EXPECT_NEAR(top.z, 10, 0.001f);
    for (Vector point : {Vector{3, -4, 2}, Vector{-1, 5, 40}}) {
      Vector back = camera.screenToWorld(camera.worldToScreen(point));
      EXPECT_NEAR(distance(back, point), 0, 0.001f);
    }
  }
}

TEST(Physics, FindsTheNearestFirst) {
  Stage stage;
  auto box = [](const char* name, float z, int layer) {
    Node& node = Node::Make(name);
    node.setPosition({0, 0, z});
    node.setLayer(layer);
    node.add<Collider>();
  };
  box("cell", 5, 0);
  box("tile", 3, 1);
  const Ray ray{{0.4f, 0, -10}, {0, 0, 1}};
  auto hits = Physics::Hits(ray);
  // Made in the order cell, tile, but the hits come by distance. The tile's front lies half a unit
  // before its centre: 3 - 0.5 + 10 = 12.5.
  ASSERT_EQ(hits.size(), 2u);
  EXPECT_EQ(hits[0].node->name, "tile");
  EXPECT_FLOAT_EQ(hits[0].distance, 12.5f);
  // The 1 is no layer to look for: the tile is on layer 1, yet the cell on layer 0 is found.
  EXPECT_EQ(Physics::Hit(ray, Physics::Endless, 1).node->name, "cell");
  // The reach ends half a unit before the nearest front.
  EXPECT_FALSE(Physics::Hit(ray, 12));
  hits[0].node->setScale(0);
  // The ray runs at x 0.4, so moving the cell by 1 takes it out of the way, without a frame in
  // between.
  hits[1].node->setWorldPosition({1, 0, 0});  // followed at once
  EXPECT_FALSE(Physics::Hit(ray));
}

TEST(World, ThingsCoverEachOtherByLayerThenByOrderThenByDistance) {
  struct Place {
    const char* layer;
    int order;
    float z;
  };
  const struct {
    Place front, back;
  } cases[] = {{{"Tiles", 0, 1}, {"Cells", 5, 0}},
               {{"Cells", 1, 1}, {"Cells", 0, 0}},
               {{"Cells", 0, 0}, {"Cells", 0, 1}}};
  for (const auto& [front, back] : cases) {
    Stage stage;
    stage.canvas();
    auto put = [](const Place& place, Colour colour) {
      Node& node = Node::Make("cell");
      node.setPosition({0, 0, place.z});
      auto& cell = node.add<SpriteRenderer>();
      cell.setSprite(Sprite::Find("cell_none"));
      cell.setSize({4, 4});
      cell.setColour(colour);
      cell.setSortingLayer(place.layer);
      cell.order = place.order;
    };
    put(front, {1, 0, 0, 1});  // by the tree alone it would lie below
    put(back, {0, 0, 1, 1});
    const auto picture = stage.picture("world_order.png");
    // Four bytes a pixel; the first is red, the third blue.
    const auto middle = size_t(picture->height() / 2 * picture->width() + picture->width() / 2) * 4;
    const auto pixels = picture->pixels();
    EXPECT_GT(pixels[middle], pixels[middle + 2]) << front.layer << " " << front.order;
  }
}
