#pragma once
#include <memory>
#include <vector>

#include "base/Vector.h"
#include "engine/scene/Component.h"

class Image;
struct Sprite;

// A paper bird that comes flying, sits down at its node's place for a while, looks round and picks,
// and flies off again. It waits while a dialog is open.
class VisitingBird : public Component {
  DESCRIBED(VisitingBird, Component)
 public:
  void start() override;
  void frame() override;

 private:
  using Pictures = std::vector<std::shared_ptr<Sprite>>;
  void show(const Pictures& pictures, double time, float secondsEach);
  void nextVisit();
  void sit(double time);

  Pictures _flying;
  std::shared_ptr<Sprite> _landing, _sitting, _looking, _picking;
  Vector _from, _to;  // where it comes from and goes to, seen from its place
  Ref<Image> _image;
  Vector _home;
  double _time = 0, _stay = 0;
};
