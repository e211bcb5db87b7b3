/*
 * Checks the geometry that pictures produce, without drawing it: images are added to a Geometry,
 * whose bounds and vertices are compared with figures worked out from scale, border and bleed. The
 * last test instead goes through the listed sprites and makes sure that their areas and the names
 * they refer to hold.
 */
#include "engine/draw/Sprite.h"

#include <gtest/gtest.h>

#include "engine/draw/Geometry.h"
#include "engine/draw/Texture.h"
#include "engine/text/RichText.h"

namespace {

// A picture of 60 x 50 reference units at two pixels each: a shadow of 5 to the sides, 10 below,
// and corners of 20.
std::shared_ptr<Sprite> button() {
  auto sprite = Sprite::Make(Texture::Pixels(120, 100, std::vector<uint8_t>(48000, 255)));
  sprite->scale = 2;
  sprite->size = {60, 50};
  sprite->border = {20, 20, 20, 20};
  sprite->bleed = {5, 0, 5, 10};
  return sprite;
}

TEST(Sprite, SlicesKeepTheirCornersAndLeaveTheShadowOutside) {
  Geometry geometry;
  // The shadow is added outside the rectangle: 200 + 5 + 5 wide and 100 + 10 high. The border
  // counts from the outer edge, so the corner ends at x = -5 + 20 = 15 and y = 100 - 20 = 80,
  // which is 20 units or 40 pixels into the texture.
  geometry.image(*button(), {0, 0, 200, 100}, {ImageForm::Sliced});
  EXPECT_EQ(geometry.bounds(), (Rect{-5, -10, 210, 110}));
  // Nine pieces of four vertices each.
  ASSERT_EQ(geometry.vertices().size(), 36u);
  // The lower right of the upper left corner.
  const Geometry::Vertex& inner = geometry.vertices()[3];
  EXPECT_EQ((Vector{inner.x, inner.y}), (Vector{15, 80}));
  EXPECT_EQ((Vector{inner.u, inner.v}), (Vector{40, 40}));
}

TEST(Sprite, WhollyDrawnPicturesGrowWithTheirShadow) {
  Geometry geometry;
  geometry.image(*button(), {0, 0, 100, 80});  // twice the native 50 x 40
  EXPECT_EQ(geometry.bounds(), (Rect{-10, -20, 120, 100}));
  geometry.clear();
  // Keeping its proportions, the picture becomes 100 x 80 and is centred from y = 60 to 140. The
  // doubled shadow of 20 below moves the bottom to 40.
  geometry.image(*button(), {0, 0, 100, 200}, {ImageForm::Simple, 1, true});
  EXPECT_EQ(geometry.bounds(), (Rect{-10, 40, 120, 100}));
  // The shadow does not count here: 50 x 40 reference units make 0.5 x 0.4.
  EXPECT_EQ(button()->bounds().size(), (Vector{0.5f, 0.4f}));
  EXPECT_EQ(button()->bounds().centre(), Vector{});
}

TEST(Sprite, FillsAShareOfThePicture) {
  auto sprite = Sprite::Make(Texture::Pixels(10, 10, std::vector<uint8_t>(400, 255)));
  struct {
    ImageForm::Kind kind;
    float fill;
    Rect covered;
  } cases[] = {
      {ImageForm::FromLeft, 0.3f, {0, 0, 3, 10}},  {ImageForm::FromBottom, 0.5f, {0, 0, 10, 5}},
      {ImageForm::Clockwise, 0.25f, {5, 5, 5, 5}}, {ImageForm::Clockwise, 0.5f, {5, 0, 5, 10}},
      {ImageForm::Clockwise, 7, {0, 0, 10, 10}},   {ImageForm::FromLeft, -1, {}},
      {ImageForm::FromLeft, std::nanf(""), {}},
  };
  // Clockwise filling starts at the top, so a quarter is the upper right one. Shares above 1 fill
  // everything; negative ones and NaN leave the bounds empty.
  for (auto& c : cases) {
    Geometry geometry;
    geometry.image(*sprite, {0, 0, 10, 10}, {c.kind, c.fill});
    Rect r = geometry.bounds();
    EXPECT_NEAR(r.x, c.covered.x, 1e-4) << c.kind << " " << c.fill;
    EXPECT_NEAR(r.y, c.covered.y, 1e-4) << c.kind << " " << c.fill;
    EXPECT_NEAR(r.width, c.covered.width, 1e-4) << c.kind << " " << c.fill;
    EXPECT_NEAR(r.height, c.covered.height, 1e-4) << c.kind << " " << c.fill;
  }
}

TEST(Sprite, EveryListedPictureLiesOnItsPage) {
  for (auto& [name, sprite] : allSprites()) {
    EXPECT_LE(sprite->pixels.right(), sprite->texture->width()) << name;
    EXPECT_LE(sprite->pixels.top(), sprite->texture->height()) << name;
    for (const std::string& state : {sprite->pressed, sprite->disabled})
      EXPECT_TRUE(state.empty() || Sprite::Find(state)) << name;
  }
  for (const std::string& name : RichText::SpriteNames()) EXPECT_TRUE(Sprite::Find(name)) << name;
}

}  // namespace
