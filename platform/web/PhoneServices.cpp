#include "PhoneServices.h"

#include "Browser.h"
#include "base/Files.h"
#include "engine/scene/App.h"
#include "services/Gallery.h"
#include "services/Haptics.h"
#include "services/PhoneAccount.h"
#include "services/PlatformGames.h"
#include "services/Push.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"
#include "services/WebPage.h"
#include "services/local/Question.h"

namespace {
class Vibration : public Haptics {
 public:
  void play(Type type) override {
    constexpr int milliseconds[] = {5, 30, 50, 80, 10, 20, 35, 0};
    webVibrate(milliseconds[int(type)]);
  }
};

// The phone lets its owner pick, and shows the page nothing else; so there
// is nothing to be allowed.
class PhoneGallery : public Gallery {
 public:
  static inline std::function<void(const std::string& path)> Answer;

  Permission state() override { return Permission::Granted; }
  void ask(std::function<void(Permission)> answer) override {
    nextFrame([answer] { answer(Permission::Granted); });
  }
  void pick(const std::string&, const std::string&,
            std::function<void(const std::string&)> answer) override {
    Answer = std::move(answer);
    webPickPicture();
  }
  bool canOpenSettings() override { return false; }
  void openSettings() override {}
};
}  // namespace

// None when the player has picked no picture.
FROM_PAGE void webPicked(char* bytes, int size) {
  nextFrame([picture = std::string(bytes ? bytes : "", size_t(size)),
             answer = std::exchange(PhoneGallery::Answer, {})] {
    const Files::Path file = Files::Temp() / "picked";
    if (answer) answer(!picture.empty() && Files::Write(file, picture) ? file.string() : "");
  });
  free(bytes);
}

void usePhoneServices() {
  Services::Use<Haptics>(std::make_shared<Vibration>());
  Services::Use<Gallery>(std::make_shared<PhoneGallery>());
  // The local versions would only pretend, also inside a portal, which tells the game nothing.
  Services::Lack<PlatformGames, PhoneAccount, Push, SocialNetwork, WebPage>();
  Question::OffersTrials = false;
}
