#pragma once
#include <memory>

#include "engine/draw/Geometry.h"
#include "engine/draw/Mesh.h"

// Draws a frame in the order of the calls. What follows each other without a change of camera, crop
// or depth goes to the graphics card in one call, up to eight textures at a time. Needs a Window.
class Renderer {
 public:
  Renderer();
  ~Renderer();

  void begin(int width, int height, Colour background);  // of the surface, in its own pixels
  void camera(const Matrix& toClip);                     // from the world to -1 .. 1

  // Nothing shows outside its area, in pixels from the lower left corner. At a soft edge things
  // begin to show, and are whole after its length; a list in a list keeps the outer one's edges
  // where it has none of its own.
  struct Crop {
    struct Edge {
      float at = 0, length = 0;  // 0: sharp
      bool operator==(const Edge&) const = default;
    };
    Rect area;
    Edge top, bottom, left, right;

    bool operator==(const Crop&) const = default;
    Crop within(const Crop& outer) const;
  };
  void crop(const Crop& crop);
  void uncrop();

  // Over: as on a canvas, by order alone; a mesh has a depth of its own. Within: hidden by meshes
  // that are nearer.
  enum class Depth { Over, Within };
  void depth(Depth depth);

  // The tint multiplies the colours of the geometry. Nothing is kept: the geometry may change or go
  // after the call.
  void draw(const Geometry& geometry, const Matrix& place, Colour tint = {});
  // One material for each group; the last one serves all further groups.
  void draw(const Mesh& mesh, const Matrix& place, const std::vector<Material>& materials,
            float alpha = 1);

  void end();
  int calls() const;  // to the graphics card, in the last finished frame

 private:
  struct Data;
  std::unique_ptr<Data> _data;
};
