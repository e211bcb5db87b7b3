#pragma once
#include <cmath>
#include <optional>
#include <string>
#include <string_view>

// A point, direction or size. Space is left-handed: x right, y up, z away from the viewer.
struct Vector {
  float x = 0, y = 0, z = 0;

  float length() const { return std::sqrt(x * x + y * y + z * z); }
  Vector normalised() const;  // (0, 0, 0) stays as it is
  Vector& operator+=(Vector b) { return *this = {x + b.x, y + b.y, z + b.z}; }
  Vector& operator-=(Vector b) { return *this = {x - b.x, y - b.y, z - b.z}; }
  Vector& operator*=(float f) { return *this = {x * f, y * f, z * f}; }
};

inline Vector operator+(Vector a, Vector b) { return a += b; }
inline Vector operator-(Vector a, Vector b) { return a -= b; }
inline Vector operator-(Vector a) { return {-a.x, -a.y, -a.z}; }
inline Vector operator*(Vector a, float f) { return a *= f; }
inline Vector operator*(float f, Vector a) { return a *= f; }
inline Vector operator/(Vector a, float f) { return a *= 1 / f; }
inline Vector operator*(Vector a, Vector b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
inline float dot(Vector a, Vector b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline Vector cross(Vector a, Vector b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline Vector mix(Vector a, Vector b, float t) { return a + (b - a) * t; }
inline float distance(Vector a, Vector b) { return (a - b).length(); }
// Places less than 0.00001 apart are the same.
inline bool operator==(Vector a, Vector b) { return distance(a, b) < 0.00001f; }

// x and y are the lower left corner.
struct Rect {
  float x = 0, y = 0, width = 0, height = 0;

  float right() const { return x + width; }
  float top() const { return y + height; }
  Vector centre() const { return {x + width / 2, y + height / 2}; }
  Vector size() const { return {width, height}; }
  bool contains(Vector p) const { return p.x >= x && p.x < right() && p.y >= y && p.y < top(); }
  Rect grown(float left, float bottom, float right, float top) const {
    return {x - left, y - bottom, width + left + right, height + bottom + top};
  }
  Rect intersection(const Rect& other) const;  // of width and height 0 when they do not touch
  bool operator==(const Rect&) const = default;
};

struct Colour {
  float r = 1, g = 1, b = 1, a = 1;

  // "#RRGGBB" or "#RRGGBBAA", the # may be missing.
  static std::optional<Colour> Hex(std::string_view text);
  std::string hex() const;  // "#RRGGBBAA", in capitals
  Colour withAlpha(float alpha) const { return {r, g, b, alpha}; }
  bool operator==(const Colour&) const = default;
};

inline Colour operator*(Colour a, Colour b) { return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a}; }
inline Colour mix(Colour a, Colour b, float t) {
  return {a.r + (b.r - a.r) * t, a.g + (b.g - a.g) * t, a.b + (b.b - a.b) * t,
          a.a + (b.a - a.a) * t};
}

// A turn in space. Angles are degrees about z first, then x, then y; a positive one about z is
// counter-clockwise on screen.
struct Rotation {
  float x = 0, y = 0, z = 0, w = 1;

  static Rotation Angles(Vector degrees);
  static Rotation Look(Vector direction, Vector up = {0, 1, 0});  // turns z to the direction
  // The axis has a length of 1.
  static Rotation About(Vector axis, float degrees);
  Vector angles() const;  // each from 0 to 360
  Rotation inverse() const { return {-x, -y, -z, w}; }
};

Rotation operator*(Rotation a, Rotation b);  // first b, then a
Vector operator*(Rotation a, Vector p);

// Turns points and directions of one space into those of another. The numbers stand column by
// column: m[column * 4 + row].
struct Matrix {
  float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

  static Matrix Translation(Vector by);
  static Matrix Scale(Vector by);
  static Matrix Turn(Rotation by);
  // Scales, then turns, then moves.
  static Matrix Place(Vector position, Rotation rotation, Vector scale);
  // Both look along +z and map near to far onto a depth of -1 to 1.
  static Matrix Orthographic(float left, float right, float bottom, float top, float near,
                             float far);
  // The full vertical angle.
  static Matrix Perspective(float degrees, float aspect, float near, float far);

  Vector point(Vector p) const;      // with the division by w that a perspective needs
  Vector direction(Vector d) const;  // without the translation
  Matrix inverse() const;            // all 0 when there is none, as with a scale of 0
  Vector position() const { return {m[12], m[13], m[14]}; }
  Vector scale() const;       // lengths of the axes; x is negative for a mirrored space
  Rotation rotation() const;  // without the scale
};

Matrix operator*(const Matrix& a, const Matrix& b);  // first b, then a
