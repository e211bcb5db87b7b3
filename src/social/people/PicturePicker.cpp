/*
 * Gets the player's permission for the gallery, lets him pick a picture there and makes a PNG from
 * it that is small enough to send. Pick() goes by the state of the permission and starts over once
 * it has been granted; without it the answer is "". The path that the gallery gives goes through
 * Shrunk().
 */
#include "social/people/PicturePicker.h"

#include <algorithm>

#include "base/Files.h"
#include "core/assets/ImageHelpers.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "data/texts/Localization.h"
#include "engine/draw/Texture.h"
#include "server/start/Config.h"
#include "services/Gallery.h"
#include "services/Services.h"

bool PicturePicker::Offered() { return Config::IsPhone(); }

static void explainDeniedGallery() {
  const std::string text = localized(
      "Could not access the gallery.  Please authorize access from your device settings.");
  if (Services::Get<Gallery>().canOpenSettings())
    ModalConfirm::Make(
        text, {}, [] { Services::Get<Gallery>().openSettings(); }, {}, localized("Settings"));
  else
    ModalMessage::Sorry(text);
}

void PicturePicker::Pick(std::function<void(const std::string& png)> answer) {
  Gallery& gallery = Services::Get<Gallery>();
  switch (gallery.state()) {
    case Gallery::Permission::Granted:
      return gallery.pick(localized("Select Avatar"), "image/*",
                          [answer](const std::string& path) { answer(Shrunk(path)); });
    case Gallery::Permission::Ask:
      return gallery.ask([answer](Gallery::Permission given) {
        if (given == Gallery::Permission::Granted)
          Pick(answer);
        else
          answer("");
      });
    case Gallery::Permission::Denied:
      // The answer does not wait for this dialog: even if the player goes to the settings from
      // here, he has to start the picking again.
      explainDeniedGallery();
      return answer("");
  }
}

std::string PicturePicker::Shrunk(const std::string& path) {
  constexpr int longest = 1024;          // the server takes nothing longer,
  constexpr size_t largest = 256 << 10;  // and no more bytes
  auto bytes = path.empty() ? std::nullopt : Files::Read(path);
  auto picture = bytes ? Texture::Decode(*bytes) : nullptr;
  // No path, no bytes and no decodable picture all end here.
  if (!picture) return "";
  const int shorter = std::min(picture->width(), picture->height());  // it gets `side` pixels
  auto withSide = [&](int side) {
    // 4000 x 3000 becomes 266 x 200. A side that reaches the limit is cut off there, which
    // distorts: 6000 x 1000 becomes 1024 x 200, not 1200 x 200. Smaller pictures are enlarged.
    auto scaled = [=](int length) { return std::min(longest, length * side / shorter); };
    return ImageHelpers::ResizeTexture(*picture, scaled(picture->width()),
                                       scaled(picture->height()))
        ->toPng();
  };
  int side = 200;
  // Each further try starts from the full picture: 200, 150, 112, 84 and so on.
  std::string png = withSide(side);
  while (png.size() > largest) png = withSide(side = side * 3 / 4);
  return png;
}
