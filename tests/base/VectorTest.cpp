#include "base/Vector.h"

#include <gtest/gtest.h>

TEST(Rotation, TurnsAboutZThenXThenY) {
  struct {
    Vector angles, from, to;
  } cases[] = {
      {{0, 0, 90}, {1, 0, 0}, {0, 1, 0}},    // counter-clockwise on screen
      {{90, 0, 0}, {0, 0, 1}, {0, -1, 0}},   // what looked away looks down
      {{0, 90, 0}, {0, 0, 1}, {1, 0, 0}},    // and now to the right
      {{90, 0, 90}, {1, 0, 0}, {0, 0, 1}},   // z first: right, up, away
      {{90, 90, 90}, {1, 0, 0}, {1, 0, 0}},  // y last: right, up, away, right
  };
  for (auto& c : cases) {
    Vector turned = Rotation::Angles(c.angles) * c.from;
    EXPECT_LT(distance(turned, c.to), 1e-5f)
        << c.angles.x << " " << c.angles.y << " " << c.angles.z;
  }
}

TEST(Rotation, AnglesReadBackGiveTheSameTurn) {
  for (Vector angles :
       {Vector{10, 200, 300}, {90, 30, 0}, {270, 40, 70}, {-45, 720, 1080}, {179, 1, 359}}) {
    Rotation turn = Rotation::Angles(angles), again = Rotation::Angles(turn.angles());
    EXPECT_LT(distance(turn * Vector{1, 2, 3}, again * Vector{1, 2, 3}), 1e-4f) << angles.x;
    for (float angle : {turn.angles().x, turn.angles().y, turn.angles().z})
      EXPECT_TRUE(angle >= 0 && angle < 360) << angle;
  }
}

TEST(Matrix, InverseLeadsBackFromTheScreen) {
  Matrix place = Matrix::Place({1, 2, 3}, Rotation::Angles({20, 30, 40}), {2, -1, 0.5f});
  Matrix toClip = Matrix::Perspective(95.45f, 0.5625f, 0.3f, 100) * place;
  Vector point{0.2f, 0.1f, 8};
  EXPECT_LT(distance(toClip.inverse().point(toClip.point(point)), point), 1e-3f);
  // With this angle and the camera 10 away, the plane of the world looks
  // the same in both projections.
  Vector flat = Matrix::Orthographic(-6, 6, -11, 11, 0.3f, 100).point({3, 5, 10});
  Vector deep = Matrix::Perspective(95.45f, 12 / 22.f, 0.3f, 100).point({3, 5, 10});
  EXPECT_NEAR(flat.x, deep.x, 1e-3f);
  EXPECT_NEAR(flat.y, deep.y, 1e-3f);
}

TEST(Colour, ReadsOnlyWholeHexNumbers) {
  EXPECT_EQ(Colour::Hex("#0E2C3BB8")->hex(), "#0E2C3BB8");
  EXPECT_EQ(Colour::Hex("ffffff"), Colour{});
  for (const char* text : {"", "#", "#FFF", "#GG0000", "#FF00001", "#-10000"})
    EXPECT_FALSE(Colour::Hex(text)) << text;
}
