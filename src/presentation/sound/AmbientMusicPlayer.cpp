/*
 * Starts a place's background sound on its own node as the view is created, adding a sound source
 * if the node has none.
 */
#include "presentation/sound/AmbientMusicPlayer.h"

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/sound/SoundSource.h"
#include "presentation/sound/MusicPlayer.h"

void AmbientMusicPlayer::describe(Class<AmbientMusicPlayer>& c) {
  c.field("ambientMusic", &AmbientMusicPlayer::ambientMusic)
      .field("volume", &AmbientMusicPlayer::volume);
}

void AmbientMusicPlayer::create() {
  if (MusicPlayer::Mute()) return;
  auto* source = node().get<SoundSource>();
  if (!source) {
    source = &node().add<SoundSource>();
    // A source that was there already keeps its own loop setting.
    source->loops = true;
  }
  source->clip = ambientMusic;
  source->volume = volume;
  source->play();
}
