#pragma once
#include <memory>

#include "engine/scene/Component.h"

class MusicPlayListDefinition;

// On the context of a screen or below it: the music of that screen, and what becomes of the one
// that plays already.
class MusicPlayList : public Component {
  DESCRIBED(MusicPlayList, Component)
 public:
  enum class OnContextStart {
    AlwaysPlay,
    PlayIfNothingElsePlaying,
    PlayIfOtherPlaylistPlaying,
    NoMusic
  };

  void applyRule();
  void forcePlay();  // whatever the rule
  void create() override { applyRule(); }

 private:
  OnContextStart _onContextStart = OnContextStart::AlwaysPlay;
  std::shared_ptr<MusicPlayListDefinition> _playListDefinition;
};
