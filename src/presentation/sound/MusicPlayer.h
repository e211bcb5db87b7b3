#pragma once
#include "base/Global.h"
#include "engine/scene/Component.h"
#include "presentation/sound/MusicPlayListDefinition.h"

class SoundSource;

namespace Tarnwell::Audio {

// Plays one playlist at a time in the background, over all scenes, and fades from one to the next.
// What it plays is the business of the screen's MusicPlayList. Without a player the static
// operations throw.
class MusicPlayer : public Component {
  DESCRIBED(MusicPlayer, Component)
 public:
  using MusicTrack = MusicPlayListDefinition::MusicTrack;
  static inline Global<Ref<MusicPlayer>> Singleton;
  static bool SingletonExists();  // throws in place of false

  static bool Mute();  // the player's choice; outlives the run
  static void SetMute(bool muted);
  static void Hush(bool silent);  // for a while, without touching that choice; needs no player
  static bool IsPlaying();
  static void TrackReady(const MusicTrack& track);  // told by a track that had to be fetched

  // None leaves what is heard playing to its end.
  void play(std::shared_ptr<MusicPlayListDefinition> playList);
  const std::shared_ptr<MusicPlayListDefinition>& currentPlaylist() const {
    return _currentPlaylist;
  }
  bool isPlaying() const;

  void create() override;
  void start() override;

 private:
  static MusicPlayer& Live();
  static bool Muted();
  void musicOn();
  void nextTrack();
  int drawTrack() const;
  void trackOver();
  void currentTrack();
  void playTrack(const MusicTrack& track);

  Ref<SoundSource> _audioSource;  // on the same node
  std::shared_ptr<MusicPlayListDefinition> _currentPlaylist;
  int _currentTrack = 0;
  Timer _nextTrackWait;
  Timer _transition;  // until the last screen's music has faded out
};

}  // namespace Tarnwell::Audio

using Tarnwell::Audio::MusicPlayer;
