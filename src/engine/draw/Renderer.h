#pragma once
#include <memory>

#include "engine/draw/Geometry.h"
#include "engine/draw/Mesh.h"

// Draws a frame in the order of the calls. What follows each other without a change of camera, crop or depth goes to
// the graphics card in one call, up to eight textures at a time. Needs a Window.
class Renderer {
 public:
  Renderer();
  ~Renderer();

  void begin(int width, int height, Colour background);  // of the surface, in its own pixels
  void camera(const Matrix& toClip);                     // from the world to -1 .. 1
  void crop(Rect pixels);                                // nothing shows outside; from the lower left corner
  void uncrop();

  // Over: as on a canvas, by order alone; a mesh has a depth of its own. Within: hidden by meshes that are nearer.
  enum class Depth { Over, Within };
  void depth(Depth depth);

  // The tint multiplies the colours of the geometry. Nothing is kept: the geometry may change or go after the call.
  void draw(const Geometry& geometry, const Matrix& place, Colour tint = {});
  // One material for each group; the last one serves all further groups.
  void draw(const Mesh& mesh, const Matrix& place, const std::vector<Material>& materials, float alpha = 1);

  void end();
  int calls() const;  // to the graphics card, in the last finished frame

 private:
  struct Data;
  std::unique_ptr<Data> _data;
};
