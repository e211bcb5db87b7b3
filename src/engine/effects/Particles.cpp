/*
 * Emits, moves and draws particles. step() first ages and moves those in flight, then
 * emitBetween() turns the elapsed part of the round into bursts and a steady stream, both of which
 * go through add(). Place, speed and angle are carried on from frame to frame by move(), while
 * draw() derives size, colour, flip and sway from the age. With inWorld, particles are kept in
 * world coordinates, otherwise in those of the node.
 */
#include "engine/effects/Particles.h"

#include <cmath>

#include "base/Global.h"
#include "base/Random.h"
#include "engine/draw/Sprite.h"
#include "engine/effects/OverLife.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/scene/Pace.h"
#include "engine/ui/Painter.h"

static constexpr float Turn = 6.28318531f;

static Enumeration<Particles::Shape> shapes{{"Point", Particles::Shape::Point},
                                            {"Circle", Particles::Shape::Circle},
                                            {"Ring", Particles::Shape::Ring},
                                            {"Rectangle", Particles::Shape::Rectangle}};

void Particles::describe(Class<Particles>& c) {
  c.field("playsItself", &Particles::playsItself).field("startDelay", &Particles::startDelay);
  c.field("duration", &Particles::duration)
      .field("loops", &Particles::loops)
      .field("emitting", &Particles::emitting);
  c.field("rate", &Particles::rate)
      .field("bursts", &Particles::bursts)
      .field("limit", &Particles::limit);
  c.field("shape", &Particles::shape)
      .field("area", &Particles::area)
      .field("direction", &Particles::direction);
  c.field("spread", &Particles::spread)
      .field("outwards", &Particles::outwards)
      .field("inWorld", &Particles::inWorld);
  c.field("lifetime", &Particles::lifetime)
      .field("speed", &Particles::speed)
      .field("size", &Particles::size);
  c.field("angle", &Particles::angle)
      .field("spin", &Particles::spin)
      .field("sprites", &Particles::sprites);
  c.field("colours", &Particles::colours)
      .field("gravity", &Particles::gravity)
      .field("drag", &Particles::drag);
  c.field("sway", &Particles::sway)
      .field("swayRate", &Particles::swayRate)
      .field("flip", &Particles::flip);
  c.field("alongPath", &Particles::alongPath).field("sizeOverLife", &Particles::sizeOverLife);
  c.field("colourOverLife", &Particles::colourOverLife);
  c.operation("play", &Particles::play)
      .operation("stop", &Particles::stop)
      .operation("emit", &Particles::emit);
}

// A single number 5 becomes the range from 5 to 5; otherwise it must be a list of exactly two
// numbers.
std::optional<Range> Convert<Range>::from(const Value& value) {
  if (auto both = value.toFloat()) return Range{*both, *both};
  auto from = value.at(0).toFloat(), to = value.at(1).toFloat();
  if (!value.isList() || value.size() != 2 || !from || !to) return {};
  return Range{*from, *to};
}

// One source for all, so that effects change nothing about the game's own chances.
static float any(Range range) {
  static Global<Random> chance;
  return float(chance->real(range.from, range.to));
}

static size_t anyOf(size_t count) {
  // The min catches a draw that lands on `count` itself. An empty list also gives 0, so callers
  // must check that the place exists.
  return count > 1 ? std::min(count - 1, size_t(any({0, float(count)}))) : 0;
}

void Particles::shown() {
  begin();
  if (!playsItself) return;
  clear();
  play();
}

void Particles::play() {
  _playing = true;
  // The delay is negative time: with a startDelay of 2 the clock starts at -2, and emitBetween()
  // emits nothing until it passes 0.
  _at = -startDelay;
  _due = 0;
}

void Particles::emit(int count) {
  while (count-- > 0 && alive() < limit) add(0);
}

void Particles::step(float seconds) {
  if (!loops && !_flying.empty()) Pace::Stir();
  // Survivors move forward in the same vector and keep their order. `kept` never passes the
  // particle being read, so none is overwritten too early.
  size_t kept = 0;
  for (Particle& particle : _flying) {
    particle.age += seconds;
    if (particle.age >= particle.lifetime) continue;
    move(particle, seconds);
    _flying[kept++] = particle;
  }
  _flying.resize(kept);
  // After stop or the end of the last round, particles in flight still live out their time.
  if (!_playing) return;

  // One frame may hold the end of a round, whole rounds, and the beginning of the next.
  const double round = std::max(0.01f, duration);
  double from = _at, to = _at + seconds;
  // With a round of 1 second, a step from 0.9 to 2.2 emits for 0.9 to 1, for 0 to 1 and finally
  // for 0 to 0.2.
  while (to >= round && loops) {
    emitBetween(from, round);
    from = 0;
    to -= round;
  }
  emitBetween(from, std::min(to, round));
  _at = to;
  if (to >= round) _playing = false;
}

void Particles::emitBetween(double from, double to) {
  if (!emitting || to <= 0) return;  // the delay lasts
  from = std::max(0.0, from);
  // x is the second within the round and y the number of particles. The end is excluded, so a
  // burst on the border of two frames fires once, and one at the very end of the round does not
  // fire.
  for (Vector burst : bursts)
    if ((burst.x >= from && burst.x < to)) emit(int(burst.y));
  // Fractions carry over: a rate of 10 over 0.25 seconds makes 2.5 due, which adds particles aged
  // 0.15 and 0.05 seconds and leaves 0.5. The cap keeps a long frame from queueing far more than
  // the limit lets in.
  _due = std::min(_due + rate * float(to - from), float(limit) + 1);
  // Spread over the frame, so that a slow one shows no clusters.
  for (; _due >= 1; --_due) add(rate > 0 ? (_due - 1) / rate : 0);
}

// One that has lived so long already.
void Particles::add(float age) {
  if (alive() >= limit) return;
  Particle p;
  p.age = age;
  p.lifetime = any(lifetime);
  p.size = any(size);
  p.angle = any(angle);
  p.spin = any(spin);
  p.sway = any(sway);
  p.swayRate = any(swayRate);
  p.flip = any(flip);
  p.phase = any({0, Turn});
  p.colour = colours.empty() ? Colour() : colours[anyOf(colours.size())];
  p.sprite = uint32_t(anyOf(sprites.size()));

  Rect rect = node().rect();
  // An area of zero stands for the size of the node's rectangle.
  Vector extent = area == Vector() ? rect.size() : area;
  if (shape == Shape::Rectangle) {
    p.place = {any({-0.5f, 0.5f}) * extent.x, any({-0.5f, 0.5f}) * extent.y};
  } else if (shape != Shape::Point) {
    // The root spreads particles evenly over the disc: a quarter of the draws fall within half the
    // radius, which holds a quarter of the area.
    float around = any({0, Turn}), reach = shape == Shape::Ring ? 1 : std::sqrt(any({0, 1}));
    p.place = {std::cos(around) * reach * extent.x / 2, std::sin(around) * reach * extent.y / 2};
  }
  float way = (direction + any({-spread / 2, spread / 2})) / 360 * Turn;
  // The place still counts from the centre here, so its angle points outwards. This must happen
  // before the centre is added below.
  if (outwards)
    way = std::atan2(p.place.y, p.place.x) + any({-spread / 2, spread / 2}) / 360 * Turn;
  p.speed = Vector{std::cos(way), std::sin(way)} * any(speed);
  p.place += rect.centre();

  // Converted once at birth, so the particle does not follow the node afterwards. Size and sway
  // are scaled here because draw() then uses a mere translation instead of the node's matrix.
  if (inWorld) {
    p.place = node().toWorld(p.place);
    p.speed = node().directionToWorld(p.speed);
    p.size *= node().worldScale().y;
    p.sway *= node().worldScale().y;
  }
  // Catches up on the part of the frame that the particle has already lived.
  if (age > 0) move(p, age);
  _flying.push_back(p);
}

void Particles::move(Particle& particle, float seconds) const {
  particle.speed += gravity * seconds;
  // The exponential makes drag independent of the frame rate: two steps of 0.1 seconds slow a
  // particle as much as one of 0.2.
  if (drag > 0) particle.speed *= std::exp(-drag * seconds);
  particle.place += particle.speed * seconds;
  particle.angle += particle.spin * seconds;
}

void Particles::draw(Painter& painter) {
  if (_flying.empty()) return;
  // Places count from the node, whose distance decides the order in the world.
  const Vector origin = inWorld ? node().worldPosition() : Vector();
  _geometry.clear();
  for (const Particle& p : _flying) {
    float life = p.age / p.lifetime, turn = p.angle / 360 * Turn;
    if (alongPath) turn += std::atan2(p.speed.y, p.speed.x);
    const Sprite* sprite = p.sprite < sprites.size() ? sprites[p.sprite].get() : nullptr;
    // The longer side becomes 1, so a sprite of 200 by 100 gives 1 by 0.5. At size 40 the half
    // extents are then 20 by 10.
    Vector half = sprite ? sprite->size / std::max(sprite->size.x, sprite->size.y) : Vector{1, 1};
    half *= p.size * overLife(life, sizeOverLife, 1.0f) / 2;
    Colour colour = p.colour * overLife(life, colourOverLife, Colour());
    if (p.flip != 0) {
      // `flip` counts turns per second. The cosine squeezes the height and mirrors it when
      // negative, while the light runs from 1 down to 0.7.
      float facing = std::cos(p.phase + p.flip * Turn * p.age);
      half.y *= facing;
      const float light = 0.85f + 0.15f * facing;  // its back is darker
      colour = colour * Colour{light, light, light, 1};
    }
    Vector middle = p.place - origin;
    // Sway shifts only what is drawn, not the stored place, so it does not build up. The random
    // phase keeps particles from swaying in step.
    middle.x += std::sin(p.phase + p.swayRate * Turn * p.age) * p.sway;
    const Vector across = Vector{std::cos(turn), std::sin(turn)} * half.x;
    const Vector up = Vector{-std::sin(turn), std::cos(turn)} * half.y;
    const Vector left = middle - across, right = middle + across;
    _geometry.quad({left - up, left + up, right + up, right - up},
                   sprite ? sprite->texture : nullptr, sprite ? sprite->pixels : Rect(), colour);
  }
  // World places need only the origin added back; the others still need the whole matrix of the
  // node.
  painter.draw(_geometry, inWorld ? Matrix::Translation(origin) : node().matrix(), shownColour());
}
