/*
 * Turns rectangles, quads and sprites into vertices in groups of four, gathered into parts that
 * share a texture, mask and kind. Every shape gets its room from more, which also marks the
 * measurements as stale. For a sprite, image first settles the rectangle including its bleed, then
 * maps positions in it to texture pixels, and finally writes a fan, a single quad or a grid of
 * nine. Bounds and flatness are worked out on the first question after a change.
 */
#include "engine/draw/Geometry.h"

#include "engine/draw/Sprite.h"

namespace {

// Leads points of one rectangle to those of another.
struct Span {
  float from, length, to, toLength;
  // From 10 with length 100 onto 0 with length 50, the point 60 leads to 25. A length of zero
  // gives the start instead of a division by zero; a negative one runs backwards.
  float operator()(float at) const { return length ? to + (at - from) / length * toLength : to; }
};

// Where the picture of a sprite lies so that the element's rectangle is covered
// by all but its bleed.
Rect withBleed(const Sprite& sprite, Rect place, bool sliced) {
  Vector native = sprite.nativeSize();
  // Bleed grows with a stretched picture: 5 units on a sprite 100 wide become 10 when it is drawn
  // 200 wide. Sliced sprites keep theirs unscaled.
  float fx = sliced || native.x <= 0 ? 1 : place.width / native.x;
  float fy = sliced || native.y <= 0 ? 1 : place.height / native.y;
  const Margins& m = sprite.bleed;
  return place.grown(m.left * fx, m.bottom * fy, m.right * fx, m.top * fy);
}

Rect fitted(Vector size, Rect into) {
  if (size.x <= 0 || size.y <= 0) return into;
  // The smaller ratio wins, so that neither side sticks out: 200 x 100 into 100 x 100 becomes 100
  // x 50, with 25 left free below and above.
  Vector fit = size * std::min(into.width / size.x, into.height / size.y);
  return {into.x + (into.width - fit.x) / 2, into.y + (into.height - fit.y) / 2, fit.x, fit.y};
}

// The outline of the part that a clock hand has passed, as a fan around the centre of a rectangle
// of size 1.
std::vector<Vector> clockwise(float fill) {
  const Vector corners[] = {{0.5f, 1}, {1, 1}, {1, 0}, {0, 0}, {0, 1}, {0.5f, 1}};
  // The share of a full turn at which the hand reaches the corner of the same index; both arrays
  // must stay in step.
  const float ends[] = {0, 0.125f, 0.375f, 0.625f, 0.875f, 1};
  std::vector<Vector> fan{corners[0]};
  for (int i = 1; i < 6; i++) {
    if (fill >= ends[i]) {
      fan.push_back(corners[i]);
      continue;
    }
    // Sine for x and cosine for y start the hand at the top and turn it clockwise. A fill of 0.25
    // has passed only the upper right corner and ends at (1, 0.5).
    const float angle = fill * 6.2831853f, x = std::sin(angle), y = std::cos(angle);
    const float reach = 0.5f / std::max(std::abs(x), std::abs(y));  // to the edge in that direction
    fan.push_back({0.5f + x * reach, 0.5f + y * reach});
    break;
  }
  return fan;
}

}  // namespace

void Geometry::clear() {
  _vertices.clear();
  _parts.clear();
  _measured = false;
}

Geometry::Vertex* Geometry::more(const std::shared_ptr<Texture>& texture,
                                 const std::shared_ptr<Texture>& mask, Kind kind, uint32_t count) {
  const uint32_t first = uint32_t(_vertices.size());
  const Part* last = _parts.empty() ? nullptr : &_parts.back();
  // Only the latest part can be extended, because the vertices of a part must lie in one unbroken
  // run.
  if (!last || last->texture != texture || last->mask != mask || last->kind != kind)
    _parts.push_back({texture, mask, kind, first, 0});
  _parts.back().count += count;
  _vertices.resize(first + count);
  _measured = false;
  // Valid only until the next call, since growing the vector may move its contents.
  return &_vertices[first];
}

void Geometry::quad(const Vector (&corners)[4], const std::shared_ptr<Texture>& texture,
                    Rect pixels, Colour colour, Kind kind, float grown) {
  Vertex* to = more(texture, nullptr, kind, 4);
  const uint8_t r = toByte(colour.r), g = toByte(colour.g), b = toByte(colour.b),
                a = toByte(colour.a);
  for (int i = 0; i < 4; i++) {
    const Vector& at = corners[i];
    // Corners 2 and 3 are on the right, 0 and 3 at the bottom. The bottom takes the larger v
    // because texture rows count downwards.
    float u = pixels.x + (i > 1 ? pixels.width : 0), v = pixels.y + (i % 3 ? 0 : pixels.height);
    to[i] = {at.x, at.y, at.z, u, v, grown, 0, r, g, b, a};
  }
}

void Geometry::rectangle(Rect r, Colour colour) {
  quad({{r.x, r.y}, {r.x, r.top()}, {r.right(), r.top()}, {r.right(), r.y}}, nullptr, {}, colour);
}

void Geometry::image(const Sprite& sprite, Rect place, const ImageForm& form, Colour colour) {
  float fill = form.fill > 0 ? std::min(form.fill, 1.f) : 0;  // also 0 for what is not a number
  // Relies on the order of the enum: the kinds from FromLeft on are those that use fill.
  if (form.kind >= ImageForm::FromLeft && fill == 0) return;
  if (form.keepsAspect) place = fitted(sprite.nativeSize(), place);
  bool sliced = form.kind == ImageForm::Sliced && sprite.border.any();
  Rect outer = withBleed(sprite, place, sliced);
  Span u{outer.x, outer.width, sprite.pixels.x, sprite.pixels.width};
  // The negative length starts at the top edge and runs down, as the rows of the picture do.
  Span v{outer.top(), -outer.height, sprite.pixels.y, sprite.pixels.height};

  const Sprite* mask = form.mask.get();
  Rect over = mask ? withBleed(*mask, place, false) : Rect{};
  Span maskU{over.x, over.width, mask ? mask->pixels.x : 0, mask ? mask->pixels.width : 0};
  Span maskV{over.top(), -over.height, mask ? mask->pixels.y : 0, mask ? mask->pixels.height : 0};

  const uint8_t r = toByte(colour.r), g = toByte(colour.g), b = toByte(colour.b),
                a = toByte(colour.a);
  auto corner = [&](float x, float y, float u, float v) {
    return Vertex{x, y, 0, u, v, maskU(x), maskV(y), r, g, b, a};
  };
  auto room = [&](uint32_t count) {
    return more(sprite.texture, mask ? mask->texture : nullptr, Kind::Picture, count);
  };

  if (form.kind == ImageForm::Clockwise && fill < 1) {
    std::vector<Vector> fan = clockwise(fill);
    // Each pair of neighbouring outline points makes one triangle: a quarter turn has three
    // points, hence two triangles and 8 vertices.
    Vertex* to = room(uint32_t(fan.size() - 1) * 4);
    auto at = [&](Vector p) {
      float x = outer.x + p.x * outer.width, y = outer.y + p.y * outer.height;
      return corner(x, y, u(x), v(y));
    };
    for (size_t i = 0; i + 1 < fan.size(); i++, to += 4) {
      to[0] = at({0.5f, 0.5f});
      to[1] = at(fan[i]);
      // The last point is doubled to fill up the four corners that each group needs.
      to[2] = to[3] = at(fan[i + 1]);
    }
    return;
  }

  // Columns from the left and rows from the top, each with its place in the picture.
  float x[4] = {outer.x, 0, 0, outer.right()}, y[4] = {outer.top(), 0, 0, outer.y};
  float us[4], vs[4];
  int cells = 1;
  if (sliced) {
    const Margins& b = sprite.border;
    const float across = outer.width / std::max(b.left + b.right, 0.01f);
    const float upright = outer.height / std::max(b.top + b.bottom, 0.01f);
    // One factor for both directions keeps the corners in proportion. Borders of 30 and 30 in a
    // width of 40 shrink to 20 each, if the height does not demand less.
    const float shrink = std::min({1.f, across, upright});  // where both borders have no room
    x[1] = outer.x + b.left * shrink;
    x[2] = outer.right() - b.right * shrink;
    y[1] = outer.top() - b.top * shrink;
    y[2] = outer.y + b.bottom * shrink;
    us[1] = sprite.pixels.x + b.left * sprite.scale;
    us[2] = sprite.pixels.right() - b.right * sprite.scale;
    vs[1] = sprite.pixels.y + b.top * sprite.scale;
    vs[2] = sprite.pixels.top() - b.bottom * sprite.scale;
    cells = 3;
  } else {
    // Moving the edge before u and v are taken from it cuts the picture off instead of squeezing
    // it: half of a width of 200 shows the left half at its usual size.
    if (form.kind == ImageForm::FromLeft) x[3] = outer.x + outer.width * fill;
    if (form.kind == ImageForm::FromBottom) y[0] = outer.y + outer.height * fill;
    // With a single cell the corners use indices 0 and 1, so the far edges are copied there.
    x[1] = x[3];
    y[1] = y[3];
  }
  us[0] = u(x[0]);
  vs[0] = v(y[0]);
  us[cells] = u(x[3]);
  vs[cells] = v(y[3]);

  Vertex* to = room(uint32_t(cells * cells) * 4);
  for (int row = 0; row < cells; row++)
    for (int column = 0; column < cells; column++, to += 4)
      for (int i = 0; i < 4; i++) {
        // Rows count from the top, so the lower corners of a cell take the next row.
        int c = column + (i > 1), r = row + (i % 3 ? 0 : 1);
        to[i] = corner(x[c], y[r], us[c], vs[r]);
      }
}

void Geometry::measure() const {
  if (_measured) return;
  _measured = _flat = true;
  _bounds = {};
  if (empty()) return;
  // Starting from a real vertex keeps the origin out of the bounds when the shape lies away from
  // it.
  Vector low{_vertices[0].x, _vertices[0].y}, high = low;
  for (const Vertex& v : _vertices) {
    low = {std::min(low.x, v.x), std::min(low.y, v.y)};
    high = {std::max(high.x, v.x), std::max(high.y, v.y)};
    _flat &= v.z == 0;
  }
  _bounds = {low.x, low.y, high.x - low.x, high.y - low.y};
}

Rect Geometry::bounds() const {
  measure();
  return _bounds;
}

bool Geometry::flat() const {
  measure();
  return _flat;
}
