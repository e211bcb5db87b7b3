#pragma once
#include <memory>

#include "engine/scene/Component.h"

class SoundClip;

// The sound of a place: wind, crickets, a market. Silent when music is muted as the view appears;
// it does not follow the switch afterwards.
class AmbientMusicPlayer : public Component {
  DESCRIBED(AmbientMusicPlayer, Component)
 public:
  std::shared_ptr<SoundClip> ambientMusic;
  float volume = 1;

  void create() override;
};
