/*
 * Decides what a screen's music does to the music that is already playing. create() applies the
 * rule, and MusicPlayer::musicOn() applies it again when it has no playlist to go on with.
 */
#include "presentation/sound/MusicPlayList.h"

#include "base/Log.h"
#include "engine/names/Class.h"
#include "presentation/sound/MusicPlayer.h"

using Rule = MusicPlayList::OnContextStart;
static Enumeration<Rule> rules{{"AlwaysPlay", Rule::AlwaysPlay},
                               {"PlayIfNothingElsePlaying", Rule::PlayIfNothingElsePlaying},
                               {"PlayIfOtherPlaylistPlaying", Rule::PlayIfOtherPlaylistPlaying},
                               {"NoMusic", Rule::NoMusic}};

void MusicPlayList::describe(Class<MusicPlayList>& c) {
  c.field("_onContextStart", &MusicPlayList::_onContextStart);
  c.field("_playListDefinition", &MusicPlayList::_playListDefinition)
      .operation("forcePlay", &MusicPlayList::forcePlay);
}

void MusicPlayList::applyRule() {
  if (_onContextStart == Rule::NoMusic) return MusicPlayer::Singleton->play(nullptr);
  if (!_playListDefinition) return Log::Error("Play list not defined in context module");
  const auto& current = MusicPlayer::Singleton->currentPlaylist();
  if (_onContextStart == Rule::PlayIfNothingElsePlaying && current) return;
  // Compares pointers, so a list with the same tracks in another object counts as a different one.
  // With no current playlist this rule plays too.
  if (_onContextStart == Rule::PlayIfOtherPlaylistPlaying && current == _playListDefinition) return;
  forcePlay();
}

void MusicPlayList::forcePlay() { MusicPlayer::Singleton->play(_playListDefinition); }
