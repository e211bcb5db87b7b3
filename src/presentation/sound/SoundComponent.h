#pragma once
#include <memory>
#include <vector>

#include "engine/scene/Component.h"

class SoundClip;

// Sounds for a view that its template alone decides: when it appears, when its button or toggle is
// used, when it goes.
class SoundComponent : public Component {
  DESCRIBED(SoundComponent, Component)
 public:
  class SoundEventData;
  std::shared_ptr<SoundEventData> onStart, onClick, onDestroy;

  void OnClick();

  void create() override;
  void start() override;
  void destroyed() override;
};

// One of the clips is played, each at its own volume.
class SoundComponent::SoundEventData : public Object {
  DESCRIBED(SoundEventData, Object)
 public:
  std::shared_ptr<SoundClip> clip;  // not played, nor is its volume heeded
  std::vector<std::shared_ptr<SoundClip>> clips;
  float volume = 0.5f;
  std::vector<float> volumes;
  bool required = true;  // in use
};
