#include "core/widgets/ToastTurn.h"

#include <utility>
#include <vector>

#include "base/Global.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"

static Global<std::vector<Ref<ToastTurn>>> waiting;  // the first one is shown

void ToastTurn::describe(Class<ToastTurn>&) {}
void NoToasts::describe(Class<NoToasts>&) {}

void ToastTurn::await(Action slide) {
  _slide = std::move(slide);
  node().setScale(0);  // beside a notch its edge would be seen
  waiting->push_back(this);
  frame();
}

void ToastTurn::frame() {
  if (!_slide) return;
  std::erase_if(*waiting, [](const Ref<ToastTurn>& toast) { return !toast; });
  if (waiting->front() != this) return;
  // What a dialog has given begins to fly one frame after it has gone.
  const bool mayNot = Scene::First<NoToasts>();
  if (std::exchange(_mightNot, mayNot) || mayNot) return;
  node().setScale(1);
  std::exchange(_slide, {})();
}
