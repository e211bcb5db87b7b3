#pragma once
#include <string>
#include <string_view>

#include "engine/draw/Geometry.h"

// The look of one group of faces.
struct Material {
  enum Shading { Lit, Plain };

  std::shared_ptr<Texture> texture;
  Colour colour;
  Shading shading = Lit;
};

// A body of the world around its middle. Its faces come in groups, each drawn with a material of
// its own; pictures fill each face of a box.
class Mesh {
 public:
  struct Group {
    std::string name;       // as the model file calls it
    uint32_t first, count;  // vertices, four for each face
  };

  static std::shared_ptr<const Mesh> Quad(float width, float height);  // seen from both sides
  static std::shared_ptr<const Mesh> Box(Vector size);
  static std::shared_ptr<const Mesh> RoundedBox(Vector size, float radius);
  static std::shared_ptr<const Mesh> Model(std::string_view obj);  // none when it holds no faces

  const std::vector<Group>& groups() const { return _groups; }
  Vector low() const { return _low; }  // the corners of the enclosing box
  Vector high() const { return _high; }

 private:
  friend class Renderer;
  void face(const Vector (&places)[4], const Vector (&normals)[4], const Vector (&pictures)[4]);
  void group(std::string name);
  std::shared_ptr<const Mesh> finished();

  std::vector<Geometry::Vertex> _vertices;  // u and v from 0 to 1
  std::vector<Vector> _normals;
  std::vector<Group> _groups;
  Vector _low, _high;
  bool _closed = true;  // its far sides are never seen
};
