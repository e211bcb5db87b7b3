#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/Vector.h"

class Texture;

// Distances from the four edges.
struct Margins {
  float left = 0, top = 0, right = 0, bottom = 0;
  bool any() const { return left || top || right || bottom; }
};

// A part of a texture and how it is drawn. An element's rectangle, the pivot and the bounds leave
// out the bleed.
struct Sprite {
  std::string name;
  std::shared_ptr<Texture> texture;
  Rect pixels;      // in the texture, measured from its upper left corner
  float scale = 1;  // pixels per reference unit; 100 reference units are one unit of the world
  Vector size;      // of the whole picture in reference units
  Vector pivot{0.5f, 0.5f};
  Margins border;                 // does not stretch; in reference units of the whole picture
  Margins bleed;                  // the shadow around an element's rectangle, in reference units
  std::string pressed, disabled;  // the art of a button in these states; empty when there is none
  float labelDown = 0;            // how far the label of a pressed button sinks

  // A whole texture, with one pixel per reference unit.
  static std::shared_ptr<Sprite> Make(std::shared_ptr<Texture> texture,
                                      Vector pivot = {0.5f, 0.5f});
  // By name, from all sheets that ship with the app; none when there is no such sprite.
  static std::shared_ptr<Sprite> Find(std::string_view name);
  static const std::shared_ptr<Sprite>& Missing();  // to be shown where one should have been
  Vector nativeSize() const {
    return {size.x - bleed.left - bleed.right, size.y - bleed.top - bleed.bottom};
  }
  Rect bounds() const;  // around the pivot, in units of the world
};

// The sprites of one folder by name, as its sprites.json lists them. Their pictures
// are read when first drawn.
using SpriteSheet = std::map<std::string, std::shared_ptr<Sprite>, std::less<>>;
// What is wrong in the file is logged and left out.
SpriteSheet readSprites(const std::string& folder);
const SpriteSheet& allSprites();  // those that Find knows
