#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>

class SoundClip;

// Sounds from the web: each address is fetched once and kept for the run, and on the device for as
// long as the caller allows.
class RemoteAudioLoader {
 public:
  static constexpr int Week = 604800;
  using Callback = std::function<void(std::shared_ptr<SoundClip>)>;

  // The path is an address, the id of a setting that holds one, or a path on the game's server. The
  // callback gets none when nothing came or it was no sound; the next request then tries again.
  static void LoadClip(Callback callback, const std::string& path, bool diskCache = false,
                       int diskCacheTTL = Week);

  static std::optional<int> SettingId(const std::string& path);  // when the path is one
};
