/*
 * Loads pictures from the web and shares them among images. LoadImage tries the pictures in
 * memory, then the disk if asked to, and else joins or starts a load for the address.
 * startDownloads moves addresses from the queue to download while slots are free; the end of each
 * download stores the picture, serves those who waited and calls startDownloads again. All of this
 * works on one shared state.
 */
#include "core/assets/RemoteImageLoader.h"

#include <algorithm>
#include <deque>
#include <map>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Files.h"
#include "base/Log.h"
#include "core/helpers/SettingHelpers.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/net/Web.h"
#include "engine/scene/App.h"
#include "engine/system/Device.h"
#include "engine/ui/Image.h"

namespace {
struct Request {
  Ref<Image> image;
  std::function<void()> afterSet;
};
// One for each address, however many requests wait for it.
struct Load {
  std::vector<Request> waiting;
  bool diskCache = false;
  Web::Request request;
};
struct Kept {
  std::shared_ptr<Sprite> picture;
  // A running number from State::uses, not a time: the smallest belongs to the picture unused for
  // longest.
  int64_t usedAt;
};
struct State {
  std::map<std::string, Kept> pictures;
  int64_t uses = 0;
  std::map<std::string, Load> loads;  // waiting for a slot or under way
  std::deque<std::string> queue;
  int active = 0;
};
}  // namespace
static Global<State> state;

// The digest turns an address of any length, with its slashes, into a short valid file name.
static Files::Path fileOf(const std::string& url) {
  return Files::Data() / "imageCache" / Digest::Md5(url);
}

static void give(const Request& request, const std::shared_ptr<Sprite>& picture) {
  if (request.image) request.image->setSprite(picture);
  if (!request.afterSet) return;
  try {
    request.afterSet();
  } catch (...) {
    logCaught();  // the others still get theirs
  }
}

// Widened before multiplying, since the product of two large sides can exceed an int.
static int64_t pixelsOf(const Texture& texture) {
  return int64_t(texture.width()) * texture.height();
}

// Those that were asked for longest ago make room. An image that shows one keeps it.
static std::shared_ptr<Sprite> keep(const std::string& url, std::shared_ptr<Texture> texture) {
  constexpr size_t mostPictures = 1000;
  auto& pictures = state->pictures;
  // A former picture of the same address must not count towards the total.
  pictures.erase(url);
  int64_t pixels = pixelsOf(*texture);
  for (const auto& [address, kept] : pictures) pixels += pixelsOf(*kept.picture->texture);
  // With a limit of 16777216 pixels, four pictures of 2048 x 2048 just fit; a fifth makes
  // 20971520, so the oldest goes. The count is tested with >= to leave room for the new one. A
  // picture that is too large by itself empties the map and is still kept.
  while (!pictures.empty() &&
         (pixels > RemoteImageLoader::MostPixels || pictures.size() >= mostPictures)) {
    auto oldest = std::ranges::min_element(pictures, {},
                                           [](const auto& entry) { return entry.second.usedAt; });
    pixels -= pixelsOf(*oldest->second.picture->texture);
    pictures.erase(oldest);
  }
  return (pictures[url] = {Sprite::Make(std::move(texture), {0, 0}), ++state->uses}).picture;
}

void RemoteImageLoader::Preload(const std::string& path, std::function<void()> afterSet,
                                bool diskCache) {
  LoadImage(nullptr, path, std::move(afterSet), diskCache);
}

void RemoteImageLoader::Forget(const Image& image) {
  for (auto& [url, load] : state->loads)
    for (Request& request : load.waiting)
      if (request.image == &image) request.image = nullptr;
}

void RemoteImageLoader::LoadImage(Image* image, const std::string& path,
                                  std::function<void()> afterSet, bool diskCache,
                                  int diskCacheTTL) {
  if (!path.starts_with("http://") && !path.starts_with("https://")) {
    if (afterSet) afterSet();
    return;
  }
  // An image that asked for A and now asks for B would otherwise switch back to A if that arrived
  // last.
  if (image) Forget(*image);
  auto known = state->pictures.find(path);
  if (known != state->pictures.end()) {
    known->second.usedAt = ++state->uses;
    return give({image, afterSet}, known->second.picture);
  }
  // LoadFromDisk has already set the image, so only the callback is left to run.
  if (diskCache && LoadFromDisk(image, path, diskCacheTTL))
    return give({nullptr, afterSet}, nullptr);
  // A later request for an address under way just joins those waiting. Whether the file is written
  // to disk is decided by the first one.
  auto [load, first] = state->loads.try_emplace(path);
  load->second.waiting.push_back({image, std::move(afterSet)});
  if (first) {
    load->second.diskCache = diskCache;
    state->queue.push_back(path);
  }
  startDownloads();  // in any case: the first request may have come before the settings
}

bool RemoteImageLoader::LoadFromDisk(Image* image, const std::string& url, int diskCacheTTL) {
  Files::Path file = fileOf(url);
  // A file whose age equals the limit is already too old.
  if (!Files::Exists(file) || Clock::App().utc - Files::WrittenAt(file) >= diskCacheTTL)
    return false;
  auto bytes = Files::Read(file);
  auto texture = bytes ? Texture::Decode(*bytes, Texture::MostDownloaded) : nullptr;
  // A file that cannot be read or decoded counts as absent, so LoadImage goes on to download it.
  if (!texture) return false;
  give({image, {}}, keep(url, texture));
  return true;
}

void RemoteImageLoader::startDownloads() {
  int limit = Device::Platform == Device::Kind::Browser
                  ? INT_MAX
                  : SettingHelpers::settingInt("concurrent_image_loads");
  while (state->active < limit && !state->queue.empty()) {
    std::string url = std::move(state->queue.front());
    state->queue.pop_front();
    ++state->active;
    download(url);
  }
}

void RemoteImageLoader::download(const std::string& url) {
  // Also covers decoding: the slot is freed only here, after the texture is made or has failed.
  auto end = [url](std::shared_ptr<Texture> texture) {
    Load load = std::exchange(state->loads[url], {});
    // The entry goes before the callbacks run, as they may ask for pictures themselves. After a
    // failure this also lets the next request start afresh.
    state->loads.erase(url);
    --state->active;
    if (texture) {
      auto picture = keep(url, texture);
      if (load.diskCache) Files::Write(fileOf(url), texture->toPng());
      for (const Request& request : load.waiting) give(request, picture);
    } else {
      Log::Warning("No picture at " + url);
    }
    startDownloads();
  };
  state->loads[url].request = Web::Get(url, [end](const WebReply& reply) {
    if (!reply.ok) return end(nullptr);
    Texture::Decode(reply.bytes, nextFrame, end);
  });
}
