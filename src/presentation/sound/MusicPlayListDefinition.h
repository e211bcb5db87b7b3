#pragma once
#include <memory>
#include <string>
#include <vector>

#include "base/Ref.h"
#include "engine/names/Described.h"

class SoundClip;

// The music of a screen: at least one track.
class MusicPlayListDefinition : public Object {
  DESCRIBED(MusicPlayListDefinition, Object)
 public:
  class MusicTrack;

  std::vector<std::shared_ptr<MusicTrack>> tracks;
  bool shuffle = false;

  size_t trackCount() const { return tracks.size(); }
  MusicTrack& operator[](size_t number) const { return *tracks.at(number); }
};

class MusicPlayListDefinition::MusicTrack : public Object {
  DESCRIBED(MusicTrack, Object)
 public:
  // Ships with the app, and stands in when the other one cannot be fetched.
  std::shared_ptr<SoundClip> clip;
  // An address, the id of a setting that holds one, or a path on the game's server.
  std::string loadClipFrom;
  float fadeInTime = 2, fadeOutTime = 2;
  float pitchPercent = 1, volume = 1;  // 1 leaves it as it is

  bool loadable() const;
  void fetch() const;  // ahead of its time
  void loadTrack();    // the music player hears of it when the clip is there
  std::shared_ptr<SoundClip> playableClip() const { return _loadedClip ? _loadedClip : clip; }

 private:
  std::shared_ptr<SoundClip> _loadedClip;
};
