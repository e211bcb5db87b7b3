#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/canvas/CanvasManager.h"
#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

class PolishingTextTween;
class Template;

// Flies copies of some art from one place to another, evenly spaced. The counter beside the
// receiver can wait for them, and landed art can be kept for the next flight.
//
//   PolishingAtoB::Make()->setArtSourceSprite("icons/currency/coin").setFrom(chest)
//       .setTo("coinCounter").setAmount(5, 0.1f).setPauseTextTween(true).play();
class PolishingAtoB : public std::enable_shared_from_this<PolishingAtoB> {
 public:
  enum class Animation {
    LiftMovePlace,
    BurstSuck,
    FadeAway,
    SlideFade,
    SimpleMovePlace,
    LiftMovePlaceWithPivotChange,
    SimpleMovePlaceWithPivotChange,
    TossUp,
    TossDown,
    ArcUp,
    ArcDown,
    ArcUpFade,
    CurveUp,
    CurveDown
  };
  // What becomes of landed art. Reparent: goes below the source. ReparentTarget: below the
  // receiver, where it is. ReparentFit: fills the receiver.
  enum class PostArtHandler { Destroy, Remain, Reparent, ReparentTarget, ReparentFit };

  // Where it begins or ends. Names are looked up when it starts.
  struct Place {
    Place(Vector point) : point(point) {}
    template <class T>
    requires std::is_convertible_v<T, Ref<Node>> Place(T&& object)
        : object(object), isObject(true) {}
    Place(std::string name) : name(std::move(name)), isObject(true) {}
    Place(const char* name) : Place(std::string(name)) {}
    Ref<Node> find() const;

    Vector point, offset;
    Ref<Node> object;
    std::string name;
    bool isObject = false;
  };

  static std::shared_ptr<PolishingAtoB> Make() { return std::make_shared<PolishingAtoB>(); }

  PolishingAtoB& setAnimation(Animation animation) { return set(_animation, animation); }
  PolishingAtoB& setDuration(float seconds) { return set(_duration, seconds); }  // of one flight
  PolishingAtoB& setDelay(float seconds) { return set(_delay, seconds); }
  PolishingAtoB& setAmount(int amount, float interval = 0) {
    _interval = interval;
    return set(_amount, amount);
  }
  PolishingAtoB& setArt(Ref<Node> art);                        // it flies itself
  PolishingAtoB& setArtSource(std::shared_ptr<Template> art);  // copies of it
  PolishingAtoB& setArtSource(const std::string& path);        // views
  PolishingAtoB& setArtSourceSprite(const std::string& path);  // images
  PolishingAtoB& setFrom(const Place& from);
  PolishingAtoB& setTo(const Place& to);
  PolishingAtoB& setFromOffset(Vector offset) { return set(_from.offset, offset); }
  PolishingAtoB& setToOffset(Vector offset) { return set(_to.offset, offset); }
  PolishingAtoB& setScale(float scale) {  // at the start
    _scaleSet = true;
    return set(_scale, scale);
  }
  PolishingAtoB& setScaleDown(float scale) {  // at the end of some paths
    return set(_scaleDown, scale);
  }
  PolishingAtoB& setSizeDelta(Vector size) { return set(_sizeDelta, size); }
  PolishingAtoB& setSizeFinal(Vector size) { return set(_sizeFinal, size); }
  PolishingAtoB& setRotationFinal(float degrees) { return set(_rotationFinal, degrees); }
  PolishingAtoB& setCallback(Action callback);            // once, after the last copy
  PolishingAtoB& setIndividualCallback(Action callback);  // after each copy
  // As each is built.
  PolishingAtoB& setInstanceCallback(std::function<void(Node& art, Sequence flight)> callback);
  PolishingAtoB& setPooling(bool pooling) { return set(_pooling, pooling); }
  PolishingAtoB& setPostArtHandler(PostArtHandler handler) { return set(_postArtHandler, handler); }
  // Without a counter it is the one nearest to the receiver.
  PolishingAtoB& setPauseTextTween(bool enabled, Ref<PolishingTextTween> counter = {});
  PolishingAtoB& setLayer(std::optional<CanvasManager::Layer> layer) { return set(_layer, layer); }

  void play();
  void complete(bool withCallback);
  static void CompleteAll();  // without callbacks; the art of the copies started last goes
  Ref<Node> targetObject() const { return _targetObject; }  // of the copy started last

 private:
  struct Flight;
  PolishingAtoB& set(auto& field, const auto& value) {
    field = value;
    return *this;
  }
  void start();
  bool startCopy();
  Ref<Node> obtainArt();
  Vector receiverPoint() const;
  void holdCounter();
  void land(Ref<Node> art);
  void park(Ref<Node> art);
  void ended(int copies);

  Animation _animation = Animation::LiftMovePlace;
  std::function<Ref<Node>()> _source;
  std::string _poolKey;
  Place _from = Vector(), _to = Vector();
  Vector _start, _end;
  int _amount = 1;
  float _interval = 0, _duration = 1, _delay = 0;
  std::vector<Action> _callbacks, _individualCallbacks;
  std::vector<std::function<void(Node&, Sequence)>> _instanceCallbacks;
  int _threads = 0;  // copies still to land
  float _rotationFinal = 0, _scale = 1, _scaleDown = 0.5f;
  bool _scaleSet = false;
  std::optional<Vector> _sizeDelta, _sizeFinal;
  PostArtHandler _postArtHandler = PostArtHandler::Destroy;
  bool _pauseTextTween = false;
  Ref<PolishingTextTween> _pauseTextTweenTarget;
  std::optional<CanvasManager::Layer> _layer = CanvasManager::Layer::TopMost;
  bool _pooling = false;
  std::vector<Sequence> _sequences;
  Ref<Node> _targetObject;
};
