/*
 * Does the arithmetic for vectors, rectangles, colours, turns and 4 x 4 matrices. Turns are
 * quaternions, and a product of turns or matrices applies its right factor first. A turn enters a
 * matrix through Place, which stores the turned and scaled axes as columns, and comes back out
 * through rotation, which rebuilds it with Look. Angles are degrees outside and radians only
 * around the trigonometric calls. Nothing here keeps state between calls.
 */
#include "base/Vector.h"

#include <algorithm>
#include <cstdio>

namespace {

// Degrees in one radian: dividing by it gives radians, multiplying gives degrees.
constexpr float Degrees = 57.2957795f;

float positive(float degrees) {
  float turned = std::fmod(degrees, 360.f);
  if (turned < 0) turned += 360;
  // A tiny negative angle plus 360 rounds to exactly 360 in a float, so that becomes 0 and the
  // result stays below 360.
  return turned >= 360 ? 0 : turned + 0.f;  // no negative zero
}

// The turn that leads the axes to these. The largest part is found first, since the others are
// divided by it.
Rotation fromAxes(Vector x, Vector y, Vector z) {
  // The axes must be perpendicular and of length 1. In each branch s is four times the part found
  // first; a half turn about y has a trace of -1, takes the y branch with s = 4 and gives (0, 1,
  // 0, 0).
  float trace = x.x + y.y + z.z;
  Rotation r;
  if (trace > 0) {
    float s = std::sqrt(trace + 1) * 2;
    r = {(y.z - z.y) / s, (z.x - x.z) / s, (x.y - y.x) / s, s / 4};
  } else if (x.x > y.y && x.x > z.z) {
    float s = std::sqrt(1 + x.x - y.y - z.z) * 2;
    r = {s / 4, (y.x + x.y) / s, (z.x + x.z) / s, (y.z - z.y) / s};
  } else if (y.y > z.z) {
    float s = std::sqrt(1 + y.y - x.x - z.z) * 2;
    r = {(y.x + x.y) / s, s / 4, (z.y + y.z) / s, (z.x - x.z) / s};
  } else {
    float s = std::sqrt(1 + z.z - x.x - y.y) * 2;
    r = {(z.x + x.z) / s, (z.y + y.z) / s, s / 4, (x.y - y.x) / s};
  }
  return r;
}

}  // namespace

Vector Vector::normalised() const {
  float l = length();
  return l > 0 ? *this / l : *this;
}

Rect Rect::intersection(const Rect& other) const {
  float left = std::max(x, other.x), bottom = std::max(y, other.y);
  // Each side is clamped at 0 by itself, so a gap never gives a negative size.
  return {left, bottom, std::max(0.f, std::min(right(), other.right()) - left),
          std::max(0.f, std::min(top(), other.top()) - bottom)};
}

std::optional<Colour> Colour::Hex(std::string_view text) {
  if (text.starts_with('#')) text.remove_prefix(1);
  if (text.size() != 6 && text.size() != 8) return {};
  unsigned value = 0;
  for (char c : text) {
    // Setting bit 32 turns 'A' to 'F' into 'a' to 'f', and no other character lands in that range.
    const int lower = c | 32;  // of a letter
    if (c >= '0' && c <= '9')
      value = value << 4 | unsigned(c - '0');
    else if (lower >= 'a' && lower <= 'f')
      value = value << 4 | unsigned(lower - 'a' + 10);
    else
      return {};
  }
  // Six digits get an opaque alpha, so both forms unpack alike: "FF8000" becomes FF8000FF.
  if (text.size() == 6) value = value << 8 | 255;
  auto byte = [&](int from) { return float(value >> from & 255) / 255; };
  return Colour{byte(24), byte(16), byte(8), byte(0)};
}

std::string Colour::hex() const {
  // Clamping first keeps each part to two digits, which the buffer of 10 relies on: #, eight
  // digits and the final zero. 0.5 gives 127.5, rounded to 128, or 80.
  auto byte = [](float f) { return unsigned(std::lround(std::clamp(f, 0.f, 1.f) * 255)); };
  char text[10];
  std::snprintf(text, sizeof text, "#%02X%02X%02X%02X", byte(r), byte(g), byte(b), byte(a));
  return text;
}

Rotation Rotation::Angles(Vector degrees) {
  return About({0, 1, 0}, degrees.y) * About({1, 0, 0}, degrees.x) * About({0, 0, 1}, degrees.z);
}

Rotation Rotation::Look(Vector direction, Vector up) {
  Vector z = direction.normalised();
  Vector x = cross(up, z);
  // With up parallel to the direction the cross product vanishes, so another up is taken: y, or -z
  // when the direction itself is nearly vertical.
  if (x.length() < 1e-6f) x = cross(std::abs(z.y) < 0.9f ? Vector{0, 1, 0} : Vector{0, 0, -1}, z);
  // Only a direction without length is left here; it gives no turn.
  if (x.length() == 0) return {};
  x = x.normalised();
  // The up given need not be perpendicular to the direction; the true one is worked out from z and
  // x.
  return fromAxes(x, cross(z, x), z);
}

Rotation Rotation::About(Vector axis, float degrees) {
  float half = degrees / Degrees / 2, s = std::sin(half);
  return {axis.x * s, axis.y * s, axis.z * s, std::cos(half)};
}

Vector Rotation::angles() const {
  Vector forward = *this * Vector{0, 0, 1};
  float level = std::hypot(forward.x, forward.z);
  float aboutX = std::atan2(-forward.y, level) * Degrees;
  // Here only the difference or sum of the turns about y and z shows: angles (90, 30, 10) come
  // back as (90, 20, 0).
  if (level < 0.0005f) {  // looking straight up or down: all of the rest counts as a turn about y
    Vector right = *this * Vector{1, 0, 0};
    return {positive(aboutX), positive(std::atan2(-right.z, right.x) * Degrees), 0};
  }
  float aboutY = std::atan2(forward.x, forward.z) * Degrees;
  // The last turn, about y, leaves heights alone, so the heights of the turned x and y axes are
  // sin z and cos z, both times the same cos x, which atan2 cancels.
  float right = (*this * Vector{1, 0, 0}).y, up = (*this * Vector{0, 1, 0}).y;
  return {positive(aboutX), positive(aboutY), positive(std::atan2(right, up) * Degrees)};
}

Rotation operator*(Rotation a, Rotation b) {
  return {
      a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
      a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

Vector operator*(Rotation a, Vector p) {
  Vector axis{a.x, a.y, a.z};
  // Shorter than multiplying by the turn and its inverse, but right only for a quaternion of
  // length 1. A quarter turn about y takes (0, 0, 1) to (1, 0, 0).
  Vector t = 2 * cross(axis, p);
  return p + a.w * t + cross(axis, t);
}

// An empty rotation has w = 1 and so turns nothing.
Matrix Matrix::Translation(Vector by) { return Place(by, {}, {1, 1, 1}); }
Matrix Matrix::Scale(Vector by) { return Place({}, {}, by); }
Matrix Matrix::Turn(Rotation by) { return Place({}, by, {1, 1, 1}); }

Matrix Matrix::Place(Vector position, Rotation rotation, Vector scale) {
  Vector x = rotation * Vector{scale.x, 0, 0}, y = rotation * Vector{0, scale.y, 0},
         z = rotation * Vector{0, 0, scale.z};
  return {{x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, position.x, position.y, position.z,
           1}};
}

Matrix Matrix::Orthographic(float left, float right, float bottom, float top, float near,
                            float far) {
  // Opposite bounds must differ, since each span is a divisor.
  float w = right - left, h = top - bottom, d = far - near;
  return {{2 / w, 0, 0, 0, 0, 2 / h, 0, 0, 0, 0, 2 / d, 0, -(right + left) / w, -(top + bottom) / h,
           -(far + near) / d, 1}};
}

Matrix Matrix::Perspective(float degrees, float aspect, float near, float far) {
  // The 1 in the third column makes w equal to z, so point() divides by depth. With near 1 and far
  // 3, depth is 2 - 3 / z: -1 at z = 1 and 1 at z = 3.
  float f = 1 / std::tan(degrees / Degrees / 2), d = far - near;
  return {
      {f / aspect, 0, 0, 0, 0, f, 0, 0, 0, 0, (far + near) / d, 1, 0, 0, -2 * far * near / d, 0}};
}

Vector Matrix::point(Vector p) const {
  float w = m[3] * p.x + m[7] * p.y + m[11] * p.z + m[15];
  Vector moved = direction(p) + position();
  // At w = 0 there is no finite image, so the point stays undivided.
  return w == 1 || w == 0 ? moved : moved / w;
}

Vector Matrix::direction(Vector d) const {
  return {m[0] * d.x + m[4] * d.y + m[8] * d.z, m[1] * d.x + m[5] * d.y + m[9] * d.z,
          m[2] * d.x + m[6] * d.y + m[10] * d.z};
}

Matrix Matrix::inverse() const {
  // By 2 x 2 minors of the upper and the lower half, each of two columns.
  auto upper = [&](int a, int b) { return m[a * 4] * m[b * 4 + 1] - m[b * 4] * m[a * 4 + 1]; };
  auto lower = [&](int a, int b) {
    return m[a * 4 + 2] * m[b * 4 + 3] - m[b * 4 + 2] * m[a * 4 + 3];
  };
  const float s0 = upper(0, 1), s1 = upper(0, 2), s2 = upper(0, 3);
  const float s3 = upper(1, 2), s4 = upper(1, 3), s5 = upper(2, 3);
  const float c0 = lower(0, 1), c1 = lower(0, 2), c2 = lower(0, 3);
  const float c3 = lower(1, 2), c4 = lower(1, 3), c5 = lower(2, 3);
  float determinant = s0 * c5 - s1 * c4 + s2 * c3 + s3 * c2 - s4 * c1 + s5 * c0;
  // Only an exact 0 counts; a nearly flat matrix still gets an inverse, with very large numbers.
  if (determinant == 0) return {{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}};
  float f = 1 / determinant;
  return {{(m[5] * c5 - m[9] * c4 + m[13] * c3) * f, (-m[1] * c5 + m[9] * c2 - m[13] * c1) * f,
           (m[1] * c4 - m[5] * c2 + m[13] * c0) * f, (-m[1] * c3 + m[5] * c1 - m[9] * c0) * f,
           (-m[4] * c5 + m[8] * c4 - m[12] * c3) * f, (m[0] * c5 - m[8] * c2 + m[12] * c1) * f,
           (-m[0] * c4 + m[4] * c2 - m[12] * c0) * f, (m[0] * c3 - m[4] * c1 + m[8] * c0) * f,
           (m[7] * s5 - m[11] * s4 + m[15] * s3) * f, (-m[3] * s5 + m[11] * s2 - m[15] * s1) * f,
           (m[3] * s4 - m[7] * s2 + m[15] * s0) * f, (-m[3] * s3 + m[7] * s1 - m[11] * s0) * f,
           (-m[6] * s5 + m[10] * s4 - m[14] * s3) * f, (m[2] * s5 - m[10] * s2 + m[14] * s1) * f,
           (-m[2] * s4 + m[6] * s2 - m[14] * s0) * f, (m[2] * s3 - m[6] * s1 + m[10] * s0) * f}};
}

Vector Matrix::scale() const {
  Vector x{m[0], m[1], m[2]}, y{m[4], m[5], m[6]}, z{m[8], m[9], m[10]};
  // A negative triple product means a mirrored space. Which axis was flipped can't be told, so x
  // takes the sign: a scale of (1, -2, 3) reads as (-1, 2, 3), and rotation() makes up the
  // difference with a half turn about z.
  float mirrored = dot(cross(x, y), z) < 0 ? -1 : 1;
  return {x.length() * mirrored, y.length(), z.length()};
}

Rotation Matrix::rotation() const {
  // Built from two axes, so that a skewed or flattened space still gives a turn.
  Vector y{m[4], m[5], m[6]}, z{m[8], m[9], m[10]};
  return Rotation::Look(z, y);
}

Matrix operator*(const Matrix& a, const Matrix& b) {
  Matrix r;
  for (int column = 0; column < 4; column++)
    for (int row = 0; row < 4; row++) {
      float sum = 0;
      // Each column of the result is a applied to that column of b. Moving by 5 times scaling by 2
      // takes x = 1 to 7; the other order gives 12.
      for (int i = 0; i < 4; i++) sum += a.m[i * 4 + row] * b.m[column * 4 + i];
      r.m[column * 4 + row] = sum;
    }
  return r;
}
