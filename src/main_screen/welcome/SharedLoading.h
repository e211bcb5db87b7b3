#pragma once
#include "engine/scene/Component.h"

class Image;

// What the player sees while the app starts: a bar for the layers of the start, one for downloads,
// and help.
class SharedLoading : public Component {
  DESCRIBED(SharedLoading, Component)
 public:
  static Ref<SharedLoading> Make();
  void dispose();  // fades out, and goes once the bar is full
  void tapHelp();

  void frame() override;

 private:
  SharedLoading* make();
  void setProgressRate();
  void progress();
  void goWhenFull();

  Ref<Image> _bar, _fileMask;
  Ref<Node> _fileBar, _bird;  // the bird flies where the bar ends
  int _steps = 0, _curProgress = 0;
  Subscription _begin, _layer, _started, _progressed, _completed;
};
