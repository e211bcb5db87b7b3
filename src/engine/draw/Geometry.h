#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

#include "base/Vector.h"

class Texture;
struct Sprite;

// How a sprite fills an element's rectangle.
struct ImageForm {
  // The last three show a share of the picture.
  enum Kind { Simple, Sliced, FromLeft, FromBottom, Clockwise };

  Kind kind = Simple;
  float fill = 1;                          // 0 to 1 of the picture, by the last three kinds
  bool keepsAspect = false;                // the picture is fitted into the rectangle
  std::shared_ptr<Sprite> mask = nullptr;  // over the same rectangle; its alpha multiplies
};

// What an element looks like in its own space: made once, then drawn in every frame at another
// place or alpha. The renderer takes four corners at a time.
class Geometry {
 public:
  enum class Kind : uint8_t { Picture, Distances };
  struct Vertex {
    float x, y, z;
    float u, v;  // in pixels from the upper left corner of the texture
    // The same in the mask. Of distances: maskU pixels of the page are
    // added to the glyph's outline.
    float maskU, maskV;
    uint8_t r, g, b, a;
  };
  struct Part {
    std::shared_ptr<Texture> texture, mask;  // none: plain colour
    Kind kind;
    uint32_t first, count;  // vertices
  };

  bool empty() const { return _vertices.empty(); }
  void clear();

  void rectangle(Rect place, Colour colour);
  void image(const Sprite& sprite, Rect place, const ImageForm& form = {}, Colour colour = {});
  // Four corners from the lower left clockwise, with the part of the texture between them.
  void quad(const Vector (&corners)[4], const std::shared_ptr<Texture>& texture, Rect pixels,
            Colour colour, Kind kind = Kind::Picture, float grown = 0);

  const std::vector<Vertex>& vertices() const { return _vertices; }
  const std::vector<Part>& parts() const { return _parts; }
  Rect bounds() const;  // of x and y
  bool flat() const;    // all z are 0

 private:
  void measure() const;  // unless nothing has changed since
  // Room for `count` more corners of one texture.
  Vertex* more(const std::shared_ptr<Texture>& texture, const std::shared_ptr<Texture>& mask,
               Kind kind, uint32_t count);

  std::vector<Vertex> _vertices;
  std::vector<Part> _parts;
  mutable Rect _bounds;
  mutable bool _measured = false, _flat = true;
};

// Of a colour.
inline uint8_t toByte(float share) { return uint8_t(std::clamp(share, 0.f, 1.f) * 255 + 0.5f); }
