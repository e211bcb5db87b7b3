#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "engine/draw/Geometry.h"
#include "engine/effects/Effect.h"
#include "engine/names/Convert.h"
#include "engine/ui/Graphic.h"

// Each draw lies somewhere between both ends. In templates [1, 2], or one number for both.
struct Range {
  float from = 0, to = 0;
};

// Many small pictures that fly, turn and fade. Lengths are those of the node: reference units on a
// canvas, units in the world. Colours and the alpha of the component multiply.
class Particles : public Graphic, private Effect {
  DESCRIBED(Particles, Graphic)
 public:
  enum class Shape { Point, Circle, Ring, Rectangle };

  // When they come.
  bool playsItself = true;  // whenever it is shown, from the beginning
  float startDelay = 0;
  float duration = 1;          // of one round of `rate` and `bursts`
  bool loops = true;           // rounds follow each other without end
  bool emitting = true;        // false: none come, whatever else is set
  float rate = 0;              // per second
  std::vector<Vector> bursts;  // [seconds into the round, how many]
  int limit = 500;             // that live at a time

  // Where and how they start.
  Shape shape = Shape::Point;
  Vector area;            // size of the shape; (0, 0): that of the node's rectangle
  float direction = 90;   // degrees: 0 is right, 90 up
  float spread = 0;       // of the directions, in degrees; 360 is everywhere
  bool outwards = false;  // the direction leads away from the middle instead
  bool inWorld = false;   // they stay behind when the node moves
  // Seconds, lengths and degrees, each per second where it moves. The size is
  // that of the longer side.
  Range lifetime{1, 1}, speed, size{20, 20}, angle, spin;
  std::vector<std::shared_ptr<Sprite>> sprites;  // each takes one of them; none: plain squares
  std::vector<::Colour> colours;                 // and one of these

  // What becomes of them.
  Vector gravity;                   // per second, added to the speed
  float drag = 0;                   // share of the speed that is lost per second, for small ones
  Range sway, swayRate;             // how far they swing to the side, and how often per second
  Range flip;                       // turns per second about their own width, like paper
  bool alongPath = false;           // they point where they fly
  std::vector<float> sizeOverLife;  // factors, evenly spaced from birth to death
  std::vector<::Colour> colourOverLife;

  void play();                       // from the beginning; what flies lives on
  void stop() { _playing = false; }  // what flies lives on
  void clear() { _flying.clear(); }
  void emit(int count);  // at once
  int alive() const { return int(_flying.size()); }
  bool playing() const { return _playing; }  // more may come

  void shown() override;
  void hidden() override { end(); }
  void draw(Painter& painter) override;

 private:
  struct Particle {
    Vector place, speed;
    float age, lifetime;
    float size, angle, spin;
    float sway, swayRate, flip, phase;  // the phase keeps swings and flips apart
    Colour colour;
    uint32_t sprite;
  };

  void step(float seconds) override;
  void emitBetween(double from, double to);  // seconds into the round
  void add(float age);
  void move(Particle& particle, float seconds) const;

  std::vector<Particle> _flying;
  Geometry _geometry;
  bool _playing = false;
  double _at = 0;  // seconds into the round, below 0 while the delay lasts
  float _due = 0;  // the part of the next one that `rate` has given already
};

template <>
struct Convert<Range> {
  static std::string name() { return "Range"; }
  static std::optional<Range> from(const Value& value);
  static Value to(Range range) { return List{range.from, range.to}; }
};
