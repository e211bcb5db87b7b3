/*
 * Finds a sound in the run's cache, then on disk, then on the web. LoadClip() first turns the path
 * into a url, which is the key throughout. Requests for a url that is being downloaded join its
 * entry in _LoadList, and answer() caches the clip, removes the entry and calls all who wait. A
 * callback runs inside LoadClip() when the clip is at hand, otherwise when the download ends.
 */
#include "presentation/sound/RemoteAudioLoader.h"

#include <charconv>
#include <map>
#include <vector>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Event.h"
#include "base/Files.h"
#include "base/Log.h"
#include "data/tables/TypeSelect.h"
#include "engine/net/Web.h"
#include "engine/sound/SoundClip.h"
#include "server/start/Config.h"

namespace {
struct Load {
  // In the order of asking. Empty ones come from callers who just want the caches filled.
  std::vector<RemoteAudioLoader::Callback> waiting;
  Web::Request request;
};
}  // namespace
static Global<std::map<std::string, std::shared_ptr<SoundClip>>> _Cache;
static Global<std::map<std::string, Load>> _LoadList;

std::optional<int> RemoteAudioLoader::SettingId(const std::string& path) {
  int id = 0;
  // The whole text must be a number that fits an int: "12" gives 12, while "12a" and an empty path
  // give none.
  auto [end, error] = std::from_chars(path.data(), path.data() + path.size(), id);
  return error == std::errc() && end == path.data() + path.size() ? std::optional(id)
                                                                  : std::nullopt;
}

static std::string addressOf(const std::string& path) {
  if (path.starts_with("http://") || path.starts_with("https://")) return path;
  if (auto setting = RemoteAudioLoader::SettingId(path))
    return TypeSelect::Select("settings", *setting)->getString("value");
  return Config::Address(path);
}

static Files::Path fileOf(const std::string& url) {
  // A url has slashes and cannot be a file name itself, so its digest is used.
  return Files::Data() / "audioCache" / Digest::Md5(url);
}

// A copy that is no sound goes, so that the next download replaces it.
static std::shared_ptr<SoundClip> fromDisk(const std::string& url, int secondsToLive) {
  const Files::Path file = fileOf(url);
  // With the default of a week, a file aged 604800 seconds still counts and one of 604801 does
  // not. The outdated file stays until a download overwrites it.
  if (!Files::Exists(file) || int64_t(Clock::App().utc - Files::WrittenAt(file)) > secondsToLive)
    return nullptr;
  auto clip = SoundClip::FromFile(file);
  if (!clip) Files::Remove(file);
  return clip;
}

static void keep(const std::string& url, const std::shared_ptr<SoundClip>& clip) {
  // The name is the last part without its ending: "music/calm.ogg" becomes "calm".
  clip->name = Files::Path(url).stem().string();
  _Cache.get()[url] = clip;
}

static void answer(const std::string& url, const std::shared_ptr<SoundClip>& clip) {
  if (clip) keep(url, clip);
  const Load load = std::move(_LoadList.get()[url]);
  _LoadList->erase(url);  // first, since a callback may ask again
  for (const auto& callback : load.waiting) {
    try {
      if (callback) callback(clip);
    } catch (...) {
      logCaught();  // the others still get theirs
    }
  }
}

static Web::Request download(const std::string& url, bool diskCache) {
  return Web::Get(url, [url, diskCache](const WebReply& reply) {
    auto clip = reply.ok ? SoundClip::FromBytes(reply.bytes) : nullptr;
    if (!clip) Log::Warning("No sound at " + url);
    answer(url, clip);
    if (clip && diskCache) Files::Write(fileOf(url), reply.bytes);
  });
}

void RemoteAudioLoader::LoadClip(Callback callback, const std::string& path, bool diskCache,
                                 int diskCacheTTL) {
  const std::string url = addressOf(path);
  auto known = _Cache->find(url);
  const bool loading = _LoadList->contains(url);
  // While the url is being downloaded the disk is not tried; the caller joins the download.
  auto clip = known != _Cache->end()  ? known->second
              : diskCache && !loading ? fromDisk(url, diskCacheTTL)
                                      : nullptr;
  if (clip) {
    keep(url, clip);
    if (callback) callback(clip);
    return;
  }
  Load& load = _LoadList.get()[url];
  load.waiting.push_back(std::move(callback));
  // loading was read before the lookup above created the entry. Read here, it would always be true
  // and no download would start.
  if (!loading) load.request = download(url, diskCache);
}
