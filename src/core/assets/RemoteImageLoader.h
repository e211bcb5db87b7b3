#pragma once
#include <cstdint>
#include <functional>
#include <string>

class Image;

// Pictures from the web: each address is fetched and decoded once and shared by all images that
// show it. At most as many downloads run at once as the setting "concurrent_image_loads" says;
// without it none does.
class RemoteImageLoader {
 public:
  static constexpr int Week = 604800;
  static inline int64_t MostPixels = 16 << 20;  // of all that are kept; phones have less

  // The image may be none, and may go before its picture comes. `afterSet` runs when the picture is
  // there, and at once for what is no address; never after a failed download, which the next
  // request of that address tries again.
  static void LoadImage(Image* image, const std::string& path, std::function<void()> afterSet = {},
                        bool diskCache = false, int diskCacheTTL = Week);
  // The image shows something else by now: pictures that it still waits for will not replace that.
  // LoadImage does it.
  static void Forget(const Image& image);
  static void Preload(const std::string& path, std::function<void()> afterSet = {},
                      bool diskCache = false);
  // A picture that the disk keeps and that is younger than that; false when there is none.
  static bool LoadFromDisk(Image* image, const std::string& url, int diskCacheTTL);

 private:
  static void startDownloads();
  static void download(const std::string& url);
};
