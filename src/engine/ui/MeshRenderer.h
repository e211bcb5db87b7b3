#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/draw/Mesh.h"
#include "engine/ui/Graphic.h"

// A body in the world. Its materials are values: changing one here changes no other renderer.
class MeshRenderer : public Graphic {
  DESCRIBED(MeshRenderer, Graphic)
 public:
  enum class Shape { Quad, Box, RoundedBox, Model };

  // One for each group of faces; the last serves all further ones.
  std::vector<Material> materials{Material()};

  void setShape(Shape shape);
  void setSize(Vector size);
  void setRadius(float radius);  // of a rounded box
  // An .obj file of the resources, without ending.
  void setModel(std::string path);
  void setTexture(std::shared_ptr<Texture> texture);  // of the first material
  const Mesh* mesh() const;                           // for a model that cannot be read a box

  void setColour(Colour colour) override;  // of all materials
  Box worldBox() const override;
  void draw(Painter& painter) override;

 private:
  template <class T>
  void change(T& field, T value);

  Shape _shape = Shape::Box;
  Vector _size{1, 1, 1};
  float _radius = 0.1f;
  std::string _model;
  std::shared_ptr<Texture> _texture;
  mutable std::shared_ptr<const Mesh> _mesh;
};
