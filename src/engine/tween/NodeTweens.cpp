/*
 * Makes the tweens that move, turn, size, shake or wind a node. Plain properties go through
 * `vector` or `number`, which pass a getter and a setter on to `change`. The other motions are
 * OneTween types that read their start in `begin` and write the node in `showShare`.
 * OneTween::show tests `gone` before it calls `showShare`, but `begin` is called without that test
 * and has to make it itself. The factories tie the node and fill in the fields before they hand
 * the playback to `started`.
 */
#include "base/Random.h"
#include "engine/scene/Node.h"
#include "engine/tween/Change.h"

// Moves, turns, sizes: everything whose target is a node.

template <Vector (Node::*get)() const, void (Node::*set)(Vector)>
static Tween vector(const Ref<Node>& node, Vector to, float seconds) {
  return change<Node, Vector>(
      node, to, seconds, [](Node& n) { return (n.*get)(); },
      [](Node& n, const Vector& v) { (n.*set)(v); });
}

// Tweens one component of a vector property. Getter, setter and axis are template arguments, so
// the functions given to `change` capture nothing.
template <Vector (Node::*get)() const, void (Node::*set)(Vector), float Vector::*axis>
static Tween number(const Ref<Node>& node, float to, float seconds) {
  return change<Node, double>(
      node, to, seconds, [](Node& n) { return double((n.*get)().*axis); },
      [](Node& n, const double& number) {
        // The whole vector is read afresh for each write and only one component replaced, so that
        // a tween of x and one of y can run on the same node together.
        Vector v = (n.*get)();
        v.*axis = float(number);
        (n.*set)(v);
      });
}

Tween Tween::Move(Ref<Node> node, Vector to, float seconds) {
  return vector<&Node::worldPosition, &Node::setWorldPosition>(node, to, seconds);
}
Tween Tween::MoveX(Ref<Node> node, float to, float seconds) {
  return number<&Node::worldPosition, &Node::setWorldPosition, &Vector::x>(node, to, seconds);
}
Tween Tween::MoveY(Ref<Node> node, float to, float seconds) {
  return number<&Node::worldPosition, &Node::setWorldPosition, &Vector::y>(node, to, seconds);
}
Tween Tween::MoveZ(Ref<Node> node, float to, float seconds) {
  return number<&Node::worldPosition, &Node::setWorldPosition, &Vector::z>(node, to, seconds);
}

Tween Tween::LocalMove(Ref<Node> node, Vector to, float seconds) {
  return vector<&Node::position, &Node::setPosition>(node, to, seconds);
}
Tween Tween::LocalMoveX(Ref<Node> node, float to, float seconds) {
  return number<&Node::position, &Node::setPosition, &Vector::x>(node, to, seconds);
}
Tween Tween::LocalMoveY(Ref<Node> node, float to, float seconds) {
  return number<&Node::position, &Node::setPosition, &Vector::y>(node, to, seconds);
}
Tween Tween::LocalMoveZ(Ref<Node> node, float to, float seconds) {
  return number<&Node::position, &Node::setPosition, &Vector::z>(node, to, seconds);
}

Tween Tween::Scale(Ref<Node> node, Vector to, float seconds) {
  return vector<&Node::scale, &Node::setScale>(node, to, seconds);
}
Tween Tween::Scale(Ref<Node> node, float to, float seconds) {
  return Scale(node, Vector{to, to, to}, seconds);
}

Tween Tween::Anchored(Ref<Node> node, Vector to, float seconds) {
  return vector<&Node::anchored, &Node::setAnchored>(node, to, seconds);
}
Tween Tween::AnchoredX(Ref<Node> node, float to, float seconds) {
  return number<&Node::anchored, &Node::setAnchored, &Vector::x>(node, to, seconds);
}
Tween Tween::AnchoredY(Ref<Node> node, float to, float seconds) {
  return number<&Node::anchored, &Node::setAnchored, &Vector::y>(node, to, seconds);
}
Tween Tween::Size(Ref<Node> node, Vector to, float seconds) {
  return vector<&Node::sizeDelta, &Node::setSizeDelta>(node, to, seconds);
}
Tween Tween::Pivot(Ref<Node> node, Vector to, float seconds) {
  return vector<&Node::pivot, &Node::setPivot>(node, to, seconds);
}
// Both corners travel as one Sides value, so that `setAnchors` gets a matching pair at each step.
Tween Tween::Anchors(Ref<Node> node, Vector min, Vector max, float seconds) {
  return change<Node, Sides>(
      node, {min, max}, seconds,
      [](Node& n) {
        return Sides{n.anchorMin(), n.anchorMax()};
      },
      [](Node& n, const Sides& sides) { n.setAnchors(sides.min, sides.max); });
}

// The one shortest turn about one axis.
struct ShortTurn : OneTween {
  // `given` holds the angles asked for; `axis` and `degrees` describe the turn that leads from
  // `first` to `last`.
  Vector given, axis;
  float degrees = 0;
  Rotation first, last;
  // Once set, axis and degrees stay and only the start is read anew, so each repeat turns by the
  // same amount.
  bool carried = false;

  Node& node() const { return static_cast<Node&>(*target.object()); }

  // Finds the ends, then the turn between them. When reversed, `turnRound` has already set both
  // ends, and they must not be read again from a node that stands at its start.
  void begin() override {
    if (gone()) return;
    if (!reversed) first = node().rotation();
    if (carried) return;
    if (!reversed) last = Rotation::Angles(relative ? first.angles() + given : given);
    // Chosen so that step * first = last; `showShare` has to multiply in the same order.
    Rotation step = last * first.inverse();
    axis = {step.x, step.y, step.z};
    constexpr float halfTurn = 0.0005f;  // either way is as short: take the positive one
    // A rotation and its negative are the same turn, and a negative w marks the long way round.
    // For 270 degrees about z, w is -0.707 and z 0.707; with both signs changed this becomes 90
    // degrees about -z.
    bool other = std::abs(step.w) < halfTurn ? axis.x + axis.y + axis.z < 0 : step.w < 0;
    if (other) axis = -axis;
    // The factor is 2 * 180 / pi, because w and the axis hold the cosine and sine of half the
    // angle.
    degrees = 114.591559f * std::atan2(axis.length(), other ? -step.w : step.w);
    axis = axis.normalised();
  }
  void showShare(double share) override {
    // The end is written as it was given, free of rounding. After carrying on, `last` belongs to
    // an earlier run, so the end is worked out from the new start.
    const bool isLast = share == 1 && !carried;
    node().setRotation(isLast ? last : Rotation::About(axis, degrees * float(share)) * first);
  }
  // The angle is known only after `begin`, so a speed makes that run early; `forward` calls it
  // again when the tween really starts.
  double distance() override {
    begin();
    return degrees;
  }
  // Takes the present rotation as the end and puts the node at its start at once. With both `by`
  // and `from`, `by` has to come first: a second pass through here would read the already turned
  // node as the end.
  void turnRound() override {
    if (!reversed || gone()) return;
    last = node().rotation();
    first = Rotation::Angles(relative ? last.angles() + given : given);
    node().setRotation(first);
  }
  // Carrying on drops `reversed`, so that the next `begin` reads the start from the node. A plain
  // repeat keeps the ends that `turnRound` found.
  void again(bool carryOn) override {
    OneTween::again(carryOn);
    carried |= carryOn;
    reversed &= !carryOn;
  }
};

// By the angles about the node's own axes.
struct OwnTurn : OneTween {
  Vector given;
  Rotation first;

  Node& node() const { return static_cast<Node&>(*target.object()); }
  void begin() override {
    if (!gone()) first = node().rotation();
  }
  void showShare(double share) override {
    // Multiplied on the right, the turn goes about the node's own axes. The angles are scaled
    // before they become a rotation, so 720 degrees really are two turns, with 360 reached at
    // share 0.5.
    node().setRotation(first * Rotation::Angles(given * float(share)));
  }
  // The length of the three angles as a vector: 30 and 40 degrees count as 50.
  double distance() override { return given.length(); }
};

Tween Tween::Turn(Ref<Node> node, Vector degrees, float seconds, Spin spin) {
  // Here the angles are plain numbers, so going from 10 to 350 covers 340 degrees rather than the
  // 20 of the short way.
  if (spin == Spin::Full) return vector<&Node::angles, &Node::setAngles>(node, degrees, seconds);
  auto turn = [&](auto made) {
    made->tie(node.get());
    made->given = degrees;
    return started(std::move(made), seconds);
  };
  return spin == Spin::Short ? turn(std::make_shared<ShortTurn>())
                             : turn(std::make_shared<OwnTurn>());
}

// Swings to one side after the other, each a little off the line of the last.
struct Shaking : OneTween {
  Vector strength;
  float swings, randomness;
  bool fades, turns;
  Vector first;
  std::vector<Vector> offsets;  // at the end of each swing; the last one is back

  Node& node() const { return static_cast<Node&>(*target.object()); }
  void write(Vector value) const { turns ? node().setAngles(value) : node().setPosition(value); }

  // Draws new offsets each time it begins. `forward` measures first, so `length` is already final
  // when the number of swings is taken from it.
  void begin() override {
    if (gone()) return;
    first = turns ? node().angles() : node().position();
    Random& random = Random::App();
    // `randomness` is in degrees; the division makes radians of it.
    auto off = [&] { return float(random.real(-randomness, randomness)) / 57.2957795f; };
    // A direction in the plane; one that only one axis may take stays on it at first.
    float direction = !strength.y   ? 0
                      : !strength.x ? 1.57079633f
                                    : float(random.real(0, 6.2831853));
    // At least two, one away and one back. 10 swings a second over 0.5 seconds make 5.
    offsets.resize(std::max<size_t>(2, size_t(swings * float(length))));
    for (size_t i = 0; i < offsets.size(); ++i) {
      // With 5 offsets the sizes fall 1, 0.8, 0.6, 0.4, and the last is cleared below.
      float size = fades ? 1 - float(i) / float(offsets.size()) : 1;
      float depth = std::cos(off()) * (i % 2 ? -1 : 1);
      offsets[i] = strength * Vector{std::cos(direction), std::sin(direction), depth} * size;
      // Half a circle brings the next swing to the other side, and the random part takes it off
      // the line.
      direction += 3.14159265f + off();
    }
    offsets.back() = {};
  }
  void showShare(double share) override {
    // Loop::Add gives shares above 1, so only the fraction counts. With 5 offsets, share 0.5 is
    // place 2.5: halfway from offset 1 to offset 2.
    double place = (share - std::floor(share)) * double(offsets.size());
    size_t swing = size_t(place);
    if (share == 1 || swing >= offsets.size()) return write(first);
    Vector from = swing ? offsets[swing - 1] : Vector{};
    write(first + mix(from, offsets[swing], float(eased(Ease::InOutSine, place - double(swing)))));
  }
  double distance() override { return 0; }
};

static Tween shake(Node* node, float seconds, Vector strength, float swings, float randomness,
                   bool fades, bool turns) {
  auto made = std::make_shared<Shaking>();
  made->tie(node);
  made->strength = strength;
  made->swings = swings;
  made->randomness = randomness;
  made->fades = fades;
  made->turns = turns;
  // Each swing is eased by itself in `showShare`; the default OutQuad over the whole would crowd
  // the swings at the beginning.
  made->ease = Ease::Linear;
  return started(std::move(made), seconds);
}

Tween Tween::Shake(Ref<Node> node, float seconds, Vector strength, float swings, float randomness,
                   bool fades) {
  return shake(node.get(), seconds, strength, swings, randomness, fades, false);
}
Tween Tween::ShakeTurn(Ref<Node> node, float seconds, Vector strength, float swings,
                       float randomness, bool fades) {
  return shake(node.get(), seconds, strength, swings, randomness, fades, true);
}

// Winds outwards from the start: distance, angle and depth all grow with the share. With radius 2
// and one turn, share 0.25 stands a quarter turn round at distance 0.5. It ends away from the
// start.
struct Winding : OneTween {
  float radius, turns, depth;
  Vector first;

  Node& node() const { return static_cast<Node&>(*target.object()); }
  void begin() override {
    if (!gone()) first = node().position();
  }
  void showShare(double share) override {
    float along = float(share), around = along * turns * 6.2831853f;
    node().setPosition(first +
                       along * Vector{radius * std::cos(around), radius * std::sin(around), depth});
  }
  // The radius stands for the path, so a speed means units outwards per second, not along the
  // curve.
  double distance() override { return radius; }
};

Tween Tween::Spiral(Ref<Node> node, float seconds, float radius, float turns, float depth) {
  auto made = std::make_shared<Winding>();
  made->tie(node.get());
  made->radius = radius;
  made->turns = turns;
  made->depth = depth;
  return started(std::move(made), seconds);
}
