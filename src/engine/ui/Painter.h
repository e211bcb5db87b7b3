#pragma once
#include <memory>
#include <vector>

#include "base/Vector.h"
#include "engine/draw/Geometry.h"
#include "engine/draw/Mesh.h"

class Canvas;
class Component;
class Graphic;
class Node;
class Texture;
class Window;

// Draws a frame: components say what they show, it puts that in order. For each camera first the
// bodies of the world, with depth; then all else there by sorting layer, order, distance and tree;
// then the camera's canvases by order and age. Those without a camera come last.
class Painter {
 public:
  static void Open(Window& window);  // nothing is drawn before
  static void Close();
  static void Frame();  // the app calls it once per frame
  static int Calls();   // to the graphics card, in the last frame
  // Of what is there now, with all its letters and pictures; none before Open.
  static std::shared_ptr<Texture> Picture();
  // Of what can be seen now, at once, and for the screen alone.
  static std::shared_ptr<Texture> Still();

  // For Component::draw(). What is given must stay as it is until the frame is drawn.
  void draw(const Geometry& geometry, const Matrix& place, Colour tint = {});
  void draw(const Mesh& mesh, const Matrix& place, const std::vector<Material>& materials);
  bool inWorld() const;  // no canvas is above
  struct Soft {          // how far things fade in from each edge, in the element's units
    float top = 0, bottom = 0, left = 0, right = 0;
  };
  // For what follows on this node and everything below it.
  void crop(const Node& element, const Soft& soft);
  void sink(Vector by);  // in the node's space
  void begin(const Canvas& canvas);
  void stack(const Graphic& sortedAs) { _state.stack = &sortedAs; }
  void skip() { _state.alpha = 0; }

 private:
  struct Item;
  struct Sheet;
  struct Sheets;

  explicit Painter(Sheets& sheets) : _sheets(sheets) {}
  void visit(Node& node);
  Item* add(const Matrix& place, Colour tint);

  // What holds for the node that is being drawn.
  struct State {
    size_t sheet = 0;
    float alpha = 1;
    int crop = -1;
    Vector sunk;
    const Graphic* stack = nullptr;
  } _state;
  Node* _node = nullptr;
  Component* _part = nullptr;
  Sheets& _sheets;
};
