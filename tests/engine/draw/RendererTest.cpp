/*
 * Draws small scenes into a 40 x 40 window and compares single pixels, written as hex text. SetUp
 * begins a frame before each test; the first call of `at` ends that frame and keeps its picture,
 * so whatever a test wants to see must be drawn before its first check. Drawing and checks use the
 * same units, with y counted from the picture's first row.
 */
#include "engine/draw/Renderer.h"

#include <gtest/gtest.h>

#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/draw/Window.h"

namespace {

std::shared_ptr<Texture> plain(uint8_t r, uint8_t g, uint8_t b, uint8_t a = 255) {
  std::vector<uint8_t> pixels;
  for (int i = 0; i < 64; i++) pixels.insert(pixels.end(), {r, g, b, a});
  return Texture::Pixels(8, 8, std::move(pixels));
}

class RendererTest : public testing::Test {
 protected:
  void SetUp() override { renderer.begin(40, 40, {0, 0, 0, 1}); }

  // An empty `pixels` means the frame is still open; later calls read the kept copy and see no
  // further drawing. Alpha is set to 1 and the text cut to "#RRGGBB", so only colour is compared.
  std::string at(int x, int y) {
    if (pixels.empty()) {
      renderer.end();
      pixels = window.picture()->pixels();
    }
    const uint8_t* p = &pixels[size_t(y * 40 + x) * 4];
    return Colour{p[0] / 255.f, p[1] / 255.f, p[2] / 255.f, 1}.hex().substr(0, 7);
  }

  static Geometry rectangle(Rect place, Colour colour) {
    Geometry geometry;
    geometry.rectangle(place, colour);
    return geometry;
  }

  Window window{"test", 40, 40, true};
  Renderer renderer;
  std::vector<uint8_t> pixels;
};

TEST_F(RendererTest, DrawsInOrderWithTintAndCrop) {
  renderer.draw(rectangle({0, 0, 40, 40}, {1, 0, 0, 1}), {});
  renderer.crop({0, 0, 20, 40});
  renderer.draw(rectangle({0, 0, 40, 20}, {1, 1, 1, 1}), {}, {0, 0, 1, 1});
  renderer.uncrop();
  // The unit square is scaled by 10 and moved to 30, so it covers 30 to 40 both ways.
  // Half-transparent white over red keeps red at FF and lifts the others to 7F.
  renderer.draw(rectangle({0, 0, 1, 1}, {1, 1, 1, 1}), Matrix::Place({30, 30, 0}, {}, {10, 10, 1}),
                {1, 1, 1, 0.5f});
  EXPECT_EQ(at(5, 5), "#0000FF");
  EXPECT_EQ(at(25, 5), "#FF0000");
  EXPECT_EQ(at(5, 25), "#FF0000");
  EXPECT_EQ(at(35, 35), "#FF7F7F");
  EXPECT_EQ(renderer.calls(), 3);
}

TEST_F(RendererTest, ThingsFadeInFromTheSoftEdgesOfACrop) {
  renderer.crop({.area = {0, 0, 40, 40},
                 .top = {40, 10},
                 .bottom = {0, 10},
                 .left = {0, 10},
                 .right = {40, 10}});
  renderer.draw(rectangle({0, 0, 40, 40}, {1, 1, 1, 1}), {});
  EXPECT_EQ(at(20, 20), "#FFFFFF");
  // The centre of pixel 5 is at 5.5, which is 0.55 of the way through the soft 10 units: 0.55 x
  // 255 = 140 = 8C. Pixel 34 lies equally far from the edge at 40.
  for (auto [x, y] : {std::pair{5, 20}, {34, 20}, {20, 5}, {20, 34}})
    EXPECT_EQ(at(x, y), "#8C8C8C") << x << "|" << y;
}

TEST_F(RendererTest, WhatHasBeenDrawnIsDrawnAgainTheRightWayUp) {
  renderer.crop({0, 0, 20, 10});  // of no concern to the copy
  renderer.draw(rectangle({0, 0, 40, 40}, {1, 0, 0, 1}), {});
  renderer.end();
  Geometry still;
  still.image(*Sprite::Make(Texture::Drawn(40, 40)), {0, 0, 40, 40});
  // The blue background must not show: the copy covers the window and brings its own black. Red at
  // (5, 5) also proves that the copy is not upside down.
  renderer.begin(40, 40, {0, 0, 1, 1});
  renderer.draw(still, {});
  EXPECT_EQ(at(5, 5) + at(25, 5) + at(5, 25), "#FF0000#000000#000000");
}

TEST_F(RendererTest, DrawsManyTexturesInFewCallsAndMasksThem) {
  std::vector<std::shared_ptr<Texture>> textures;
  for (int i = 0; i < 16; i++) textures.push_back(plain(uint8_t(i * 10), 0, 0));
  for (int i = 0; i < 16; i++) {
    Geometry geometry;
    geometry.image(*Sprite::Make(textures[size_t(i)]), {float(i) * 2, 0, 2, 10});
    renderer.draw(geometry, {});
  }
  ImageForm masked;
  masked.mask = Sprite::Make(plain(0, 0, 0, 51));
  Geometry geometry;
  auto white = plain(255, 255, 255);
  geometry.image(*Sprite::Make(white), {0, 20, 10, 10}, masked);
  renderer.draw(geometry, {});
  EXPECT_EQ(at(1, 5), "#000000");
  // x = 31 falls into strip 15, whose red is 15 x 10 = 150 = 96 in hex. Below, the mask's alpha of
  // 51 is a fifth, which leaves white at 33 over black.
  EXPECT_EQ(at(31, 5), "#960000");
  EXPECT_EQ(at(5, 25), "#333333");
  EXPECT_EQ(renderer.calls(), 3);
}

TEST_F(RendererTest, NearerBodiesHideWhatLiesBehindInTheWorldOnly) {
  renderer.camera(Matrix::Orthographic(0, 40, 0, 40, -50, 50));
  renderer.depth(Renderer::Depth::Within);
  Material green{nullptr, {0, 1, 0, 1}, Material::Plain};
  // The box covers 0 to 20 both ways and lies nearer than the strip at depth 0, so it hides the
  // strip although that is drawn later.
  renderer.draw(*Mesh::Box({20, 20, 2}), Matrix::Translation({10, 10, -5}), {green});
  renderer.draw(rectangle({0, 0, 40, 10}, {1, 0, 0, 1}), {});
  renderer.depth(Renderer::Depth::Over);
  renderer.draw(rectangle({0, 0, 5, 5}, {0, 0, 1, 1}), {});
  EXPECT_EQ(at(10, 8), "#00FF00");
  EXPECT_EQ(at(30, 8), "#FF0000");
  EXPECT_EQ(at(2, 2), "#0000FF");
}

TEST_F(RendererTest, BodiesThatCanBeSeenThroughHideNothing) {
  renderer.camera(Matrix::Orthographic(0, 40, 0, 40, -50, 50));
  renderer.depth(Renderer::Depth::Within);
  Material glass{nullptr, {0, 1, 0, 0.5f}, Material::Plain};
  renderer.draw(*Mesh::Box({20, 20, 2}), Matrix::Translation({10, 10, -5}), {glass});
  renderer.draw(rectangle({0, 0, 40, 10}, {1, 0, 0, 1}), {});
  // The opaque strip comes later and replaces the green entirely, because the half-transparent box
  // does not hold it back.
  EXPECT_EQ(at(10, 8), "#FF0000");
}

}  // namespace
