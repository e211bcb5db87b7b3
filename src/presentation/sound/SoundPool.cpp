/*
 * Shares a set of sound sources, on child nodes, among the sounds played. play() joins a source
 * that has just begun the same clip, or has begin() set up an idle one, for which idleSource() may
 * enlarge the pool. Sources are used again and again, so begin() sets group, pitch, volume and
 * looping anew before it starts the clip. The mute flags are stored and passed to the mixer here
 * as well.
 */
#include "presentation/sound/SoundPool.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Log.h"
#include "core/assets/AssetBundleLoader.h"
#include "core/root/Game.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/scene/Scene.h"
#include "engine/system/LocalStore.h"

namespace Tarnwell::Audio {

void SoundPool::describe(Class<SoundPool>& c) {
  c.field("mixerGroup", &SoundPool::mixerGroup)
      .field("_audioFileLocation", &SoundPool::_audioFileLocation);
  c.field("_audioSourceCount", &SoundPool::_audioSourceCount)
      .field("_audioSourceMax", &SoundPool::_audioSourceMax);
  c.field("_expandable", &SoundPool::_expandable);
}

void SoundPool::create() {
  while (int(_audioSources.size()) < _audioSourceCount) addSource();
}

// Leaves the scene it came with. Not in create(), while that scene's nodes are still being gone
// through.
void SoundPool::start() {
  node().setParent(nullptr);
  Scene::Keep(node());
}

SoundSource& SoundPool::addSource() {
  auto& source =
      Node::Make("source" + std::to_string(_audioSources.size()), &node()).add<SoundSource>();
  _audioSources.emplace_back(source);
  return source;
}

SoundSource* SoundPool::justBegun(const std::shared_ptr<SoundClip>& clip) const {
  static constexpr float Instant = 0.03f;  // what the ear takes for one
  for (const auto& source : _audioSources)
    if (source && source->playing() && source->clip == clip && source->place() < Instant)
      return source.get();
  return nullptr;
}

SoundSource* SoundPool::idleSource(bool forcePlay) {
  for (const auto& source : _audioSources)
    if (source && !source->playing()) return source.get();
  // With a limit of 8 and 8 sources busy, an ordinary sound gets none while a forced one adds a
  // ninth. The pool does not shrink again.
  bool mayGrow = _expandable && int(_audioSources.size()) < _audioSourceMax;
  return forcePlay || mayGrow ? &addSource() : nullptr;
}

SoundSource* SoundPool::begin(const std::shared_ptr<SoundClip>& clip, const Play& how) {
  SoundSource* source = idleSource(how.forcePlay);
  if (!source) return nullptr;
  source->group = how.group.value_or(mixerGroup);
  source->pitch = how.pitch;
  source->volume = how.volume;
  source->loops = how.loops;
  source->clip = clip;
  source->play();
  return source;
}

Ref<SoundSource> SoundPool::play(const std::shared_ptr<SoundClip>& clip, Play how) {
  if (!clip || muted()) return {};
  // The same clip asked for at volume 0.4 and, within 0.03 seconds, at 0.6 is heard once at 0.6.
  // The second call's pitch and group are not used.
  SoundSource* source = how.loops ? nullptr : justBegun(clip);
  if (source)
    source->volume = std::max(source->volume, how.volume);
  else
    source = begin(clip, how);
  if (!source) return {};
  // A sound that merely joined another counts as begun too.
  _lastBegun = Clock::App().now;
  // Timed by the clip and not by the source: 3 seconds at pitch 1.5 give 2, even if the source is
  // stopped before or goes on looping.
  if (how.callback) Game::DelayedCallback(std::move(how.callback), clip->length() / how.pitch);
  return source;
}

static std::shared_ptr<SoundClip> found(std::shared_ptr<SoundClip> clip, const std::string& name) {
  // Just a warning: the null clip is passed on, and play() does nothing with it.
  if (!clip) Log::Warning("Could not load the sound effect: " + name);
  return clip;
}

std::shared_ptr<SoundClip> SoundPool::load(const std::string& path) const {
  return found(Resources::Get<SoundClip>(_audioFileLocation + path), _audioFileLocation + path);
}

std::shared_ptr<SoundClip> SoundPool::Load(const std::string& bundle, const std::string& path) {
  return found(AssetBundleLoader::LoadFromBundle<SoundClip>(bundle, path), bundle + "/" + path);
}

bool SoundPool::Flag(const char* key) { return LocalStore::Int(key) == 1; }

void SoundPool::SetFlag(const char* key, bool muted, const char* mixerVolume) {
  // Without a change neither the store nor the mixer is touched.
  if (muted == Flag(key)) return;
  LocalStore::Set(key, muted ? 1 : 0);
  Mixer::Set(mixerVolume, muted ? 1 : 0);
}

}  // namespace Tarnwell::Audio
