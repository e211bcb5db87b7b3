/*
 * Plays the current playlist track by track on the sound source of its own node. play() takes a
 * new list and starts it at once or after a fade; nextTrack() chooses, currentTrack() plays the
 * track or has it loaded first, and TrackReady() then carries on. playTrack() sets the timer that
 * leads through trackOver() to the next track. Both timers are cancelled when the list changes, or
 * a leftover one would switch tracks in the new list.
 */
#include "presentation/sound/MusicPlayer.h"

#include <stdexcept>

#include "base/Random.h"
#include "core/root/Game.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/sound/SoundSource.h"
#include "engine/system/LocalStore.h"
#include "presentation/sound/MusicPlayList.h"

namespace Tarnwell::Audio {

void MusicPlayer::describe(Class<MusicPlayer>&) {}

void MusicPlayer::create() {
  if (Singleton) return destroy(node());
  Singleton = this;
  _audioSource = node().get<SoundSource>();
}

// Leaves the scene it came with. Not in create(), while that scene's nodes are still being gone
// through.
void MusicPlayer::start() {
  node().setParent(nullptr);
  Scene::Keep(node());
}

MusicPlayer& MusicPlayer::Live() {
  if (!Singleton) throw std::runtime_error("No MusicPlayer Exists!");
  return **Singleton;
}
bool MusicPlayer::SingletonExists() { return Live().living(); }
bool MusicPlayer::IsPlaying() { return Live().isPlaying(); }
bool MusicPlayer::isPlaying() const { return _audioSource->playing(); }

// --- Muting ---

bool MusicPlayer::Muted() { return LocalStore::Int("musicMute") == 1; }
bool MusicPlayer::Mute() { return Live().Muted(); }

void MusicPlayer::SetMute(bool muted) {
  MusicPlayer& player = Live();
  if (muted == Muted()) return;
  LocalStore::Set("musicMute", muted ? 1 : 0);
  Mixer::Set("MusicVolume", muted ? 1 : 0);
  if (muted)
    player._audioSource->stop();
  else
    player.musicOn();
}

// Here 1 means silent and 0 heard, as in SetMute(). Hush(false) leaves the music silent if the
// player has muted it.
void MusicPlayer::Hush(bool silent) { Mixer::Set("MusicVolume", silent || Muted() ? 1 : 0); }

// --- Playlists ---

void MusicPlayer::play(std::shared_ptr<MusicPlayListDefinition> playList) {
  _currentPlaylist = std::move(playList);
  _currentTrack = 0;
  _nextTrackWait.cancel();
  _transition.cancel();
  if (!_currentPlaylist) return;
  // Without a clip on the source there is nothing to fade out, so the list starts at once.
  if (!_audioSource->clip) return _currentPlaylist->shuffle ? nextTrack() : currentTrack();
  const float fadeOut = (*_currentPlaylist)[0].fadeOutTime;
  Mixer::MoveTo("TransitionMusicOff", fadeOut);
  _transition = after(fadeOut, [this] { musicOn(); });
}

void MusicPlayer::musicOn() {
  // Music can be switched on before a playlist was set. The rule of the screen's list then
  // decides, and may call play().
  if (!_currentPlaylist) {
    Ref<Node> context = Game::Context();
    auto* list = context ? context->below<MusicPlayList>() : nullptr;
    if (list) list->applyRule();
    return;
  }
  _nextTrackWait.cancel();
  _transition.cancel();
  // Lets nextTrack() begin at the front of an unshuffled list, as (-1 + 1) % 3 is 0. Only after
  // that call is _currentTrack an index again, so the fade-in time is read last.
  _currentTrack = -1;
  nextTrack();
  Mixer::MoveTo("TransitionMusicOn", (*_currentPlaylist)[size_t(_currentTrack)].fadeInTime);
}

void MusicPlayer::nextTrack() {
  if (!_currentPlaylist) return;
  const int count = int(_currentPlaylist->trackCount());
  _currentTrack =
      _currentPlaylist->shuffle ? drawTrack() : (_currentTrack + 1) % std::max(count, 1);
  currentTrack();
}

// Any but the tune that was heard last, unless there is no other.
int MusicPlayer::drawTrack() const {
  // Compares clips, not track numbers, so a second track with the same clip is passed over as
  // well.
  std::vector<int> others;
  for (int track = 0; track < int(_currentPlaylist->trackCount()); ++track)
    if ((*_currentPlaylist)[size_t(track)].playableClip() != _audioSource->clip)
      others.push_back(track);
  return others.empty() ? 0 : others[size_t(Random::App().whole(0, int(others.size())))];
}

// What began late, since it had to be decoded or fetched first, ends as late.
void MusicPlayer::trackOver() {
  if (_audioSource->playing() && _audioSource->delay() > 0)
    _nextTrackWait = after(_audioSource->delay(), [this] { nextTrack(); });
  else
    nextTrack();
}

void MusicPlayer::currentTrack() {
  MusicTrack& track = (*_currentPlaylist)[size_t(_currentTrack)];
  if (!track.loadable()) return playTrack(track);
  _audioSource->stop();  // silent until it has come
  track.loadTrack();
}

void MusicPlayer::TrackReady(const MusicTrack& track) {
  MusicPlayer& player = **Singleton;
  const auto& list = player._currentPlaylist;
  // Compares addresses: a clip that arrives after the player has moved on stays with its track but
  // is not played.
  if (list && &(*list)[size_t(player._currentTrack)] == &track) player.playTrack(track);
}

void MusicPlayer::playTrack(const MusicTrack& track) {
  auto clip = track.playableClip();
  if (!clip) return _audioSource->stop();
  auto& playing = _audioSource->clip;
  // The clip left behind is unloaded unless marked preload. One that comes twice in a row must
  // stay loaded.
  if (playing && playing != clip && !playing->preload) playing->unload();
  playing = clip;
  // The clip is in place but no timer runs; SetMute(false) starts the list over through musicOn().
  if (Muted()) return;
  _nextTrackWait.cancel();  // a track that was asked for twice while it was fetched comes twice
  // A higher pitch shortens the wait: at 1.1 a clip of 100 seconds is followed after 90. A list of
  // one track gets no timer.
  if (_currentPlaylist->trackCount() > 1)
    _nextTrackWait = after((2 - track.pitchPercent) * clip->length(), [this] { trackOver(); });
  Mixer::Set("MusicPitch", track.pitchPercent);
  _audioSource->volume = track.volume;
  _audioSource->play();
  // Reading a track takes longer than a frame of a match may.
  for (const auto& next : _currentPlaylist->tracks) next->fetch();
}

}  // namespace Tarnwell::Audio
