/*
 * Shows a body in the world as a mesh with a list of materials. The mesh is made only when
 * something asks for it: the setters that shape it store their value and drop the old mesh, while
 * colours and textures change without a new one. Materials can also be loaded by path from JSON,
 * through their conversion from a Value.
 */
#include "engine/ui/MeshRenderer.h"

#include "base/Json.h"
#include "base/Log.h"
#include "engine/draw/Texture.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Painter.h"

static Enumeration<MeshRenderer::Shape> shapes{{"Quad", MeshRenderer::Shape::Quad},
                                               {"Box", MeshRenderer::Shape::Box},
                                               {"RoundedBox", MeshRenderer::Shape::RoundedBox},
                                               {"Model", MeshRenderer::Shape::Model}};
static Enumeration<Material::Shading> shadings{{"Lit", Material::Lit}, {"Plain", Material::Plain}};

template <>
struct Convert<Material> {
  static std::string name() { return "Material"; }
  static std::optional<Material> from(const Value& value) {
    // A missing key leaves the default of its field, and a colour or shading that cannot be read
    // falls back without failing the whole material. Only a value that is no map gives none.
    Material material;
    if (auto texture = value["texture"].to<std::shared_ptr<Texture>>()) material.texture = *texture;
    if (!value["colour"].isNone())
      material.colour = value["colour"].to<Colour>().value_or(Colour());
    if (!value["shading"].isNone())
      material.shading = value["shading"].to<Material::Shading>().value_or(Material::Lit);
    return value.isMap() ? std::optional(material) : std::nullopt;
  }
  static Value to(const Material& material) { return Map{{"colour", material.colour}}; }
};

template <>
std::shared_ptr<Material> Resources::load<Material>(const std::string& path) {
  // A file that cannot be read goes on as empty text. Text that is no JSON and JSON that is no map
  // end alike, in the warning and a null pointer.
  auto json = Json::Read(Read(path + ".json").value_or(""));
  auto material = json ? json->to<Material>() : std::nullopt;
  if (!material) Log::Warning("No material " + path);
  return material ? std::make_shared<Material>(*material) : nullptr;
}

void MeshRenderer::describe(Class<MeshRenderer>& c) {
  c.field("materials", &MeshRenderer::materials)
      .property("shape", &MeshRenderer::_shape, &MeshRenderer::setShape);
  c.property("size", &MeshRenderer::_size, &MeshRenderer::setSize);
  c.property("radius", &MeshRenderer::_radius, &MeshRenderer::setRadius);
  c.property("model", &MeshRenderer::_model, &MeshRenderer::setModel);
  c.property("texture", &MeshRenderer::_texture, &MeshRenderer::setTexture);
}

template <class T>
void MeshRenderer::change(T& field, T value) {
  field = std::move(value);
  _mesh = nullptr;  // made anew when it is next needed
}

void MeshRenderer::setShape(Shape shape) { change(_shape, shape); }
void MeshRenderer::setSize(Vector size) { change(_size, size); }
void MeshRenderer::setRadius(float radius) { change(_radius, radius); }
void MeshRenderer::setModel(std::string path) {
  change(_model, std::move(path));
  _shape = Shape::Model;
}
void MeshRenderer::setTexture(std::shared_ptr<Texture> texture) {
  // Needs at least one material, so whoever fills the public list must not leave it empty.
  materials.front().texture = _texture = std::move(texture);
}

void MeshRenderer::setColour(Colour colour) {
  Graphic::setColour(colour);
  for (Material& material : materials) material.colour = colour;
}

const Mesh* MeshRenderer::mesh() const {
  if (_mesh) return _mesh.get();
  if (_shape == Shape::Quad) _mesh = Mesh::Quad(_size.x, _size.y);
  if (_shape == Shape::Box) _mesh = Mesh::Box(_size);
  if (_shape == Shape::RoundedBox) _mesh = Mesh::RoundedBox(_size, _radius);
  if (_shape == Shape::Model) _mesh = Mesh::Model(Resources::Read(_model + ".obj").value_or(""));
  if (!_mesh) {
    Log::Error("No model " + _model);
    // The next setter that goes through change() drops this box, and the file is tried again.
    _mesh = Mesh::Box(_size);  // seen, and logged only once
  }
  return _mesh.get();
}

Box MeshRenderer::worldBox() const {
  // May have to make the mesh first, and so read the model file.
  return Box::Around(node().matrix(), mesh()->low(), mesh()->high());
}

// The painter keeps pointers to the mesh and the materials until the frame is drawn.
void MeshRenderer::draw(Painter& painter) { painter.draw(*mesh(), node().matrix(), materials); }
