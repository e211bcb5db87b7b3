/*
 * Holds the data of playlists and gets their tracks through RemoteAudioLoader. loadTrack() stores
 * the clip in the track and reports to the MusicPlayer, while fetch() merely fills the loader's
 * caches.
 */
#include "presentation/sound/MusicPlayListDefinition.h"

#include "core/helpers/SettingHelpers.h"
#include "engine/names/Class.h"
#include "engine/sound/SoundClip.h"
#include "presentation/sound/MusicPlayer.h"
#include "presentation/sound/RemoteAudioLoader.h"

using MusicTrack = MusicPlayListDefinition::MusicTrack;

void MusicPlayListDefinition::describe(Class<MusicPlayListDefinition>& c) {
  c.field("_tracks", &MusicPlayListDefinition::tracks)
      .field("_shuffle", &MusicPlayListDefinition::shuffle);
}

void MusicTrack::describe(Class<MusicTrack>& c) {
  c.field("_clip", &MusicTrack::clip).field("_loadClipFrom", &MusicTrack::loadClipFrom);
  c.field("_fadeInTime", &MusicTrack::fadeInTime).field("_fadeOutTime", &MusicTrack::fadeOutTime);
  c.field("_pitchPercent", &MusicTrack::pitchPercent).field("_volume", &MusicTrack::volume);
}

bool MusicTrack::loadable() const {
  // A path such as "12" is a setting id and counts when that setting holds a text; other paths
  // count unless empty.
  auto setting = RemoteAudioLoader::SettingId(loadClipFrom);
  return setting ? !SettingHelpers::settingString(*setting).empty() : !loadClipFrom.empty();
}

void MusicTrack::fetch() const {
  if (loadable()) RemoteAudioLoader::LoadClip({}, loadClipFrom, true);
}

void MusicTrack::loadTrack() {
  auto loaded = later(this, [this](std::shared_ptr<SoundClip> clip) {
    // The clip is null after a failed load, and playableClip() then falls back on the other one.
    _loadedClip = std::move(clip);
    MusicPlayer::TrackReady(*this);
  });
  RemoteAudioLoader::LoadClip(loaded, loadClipFrom, true);
}
