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

  std::vector<Material> materials{Material()};  // one for each group of faces; the last serves all further ones

  void setShape(Shape shape);
  void setSize(Vector size);
  void setRadius(float radius);                       // of a rounded box
  void setModel(std::string path);                    // an .obj file of the resources, without its ending
  void setTexture(std::shared_ptr<Texture> texture);  // of the first material
  const Mesh* mesh() const;                           // a box in place of a model that cannot be read

  void setColour(Colour colour) override;  // of all materials
  Box worldBox() const override;
  void draw(Painter& painter) override;

 private:
  Shape _shape = Shape::Box;
  Vector _size{1, 1, 1};
  float _radius = 0.1f;
  std::string _model;
  std::shared_ptr<Texture> _texture;
  mutable std::shared_ptr<const Mesh> _mesh;
};
