#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <deque>
#include <string>
#include <string_view>
#include <thread>

#include "base/Clock.h"
#include "base/Files.h"
#include "base/Log.h"
#include "base/Value.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/draw/Window.h"
#include "engine/scene/App.h"
#include "engine/scene/Node.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Scene.h"
#include "engine/sound/SoundDevice.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "engine/text/Fonts.h"
#include "engine/text/SystemFonts.h"
#include "engine/ui/Input.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Painter.h"
#include "engine/ui/WindowEvents.h"
#include "main_screen/welcome/BootStrap.h"
#include "presentation/motion/ScreenFade.h"
#include "server/start/Config.h"
#include "services/Push.h"
#include "services/SocialNetwork.h"

namespace {

struct Options {
  int width = 540, height = 960;
  bool offscreen = false, help = false;
  std::string server;
  std::string picture;  // written after `after` seconds, which ends the game
  float after = 3, patience = 60;
  std::deque<std::string> taps;
};

bool readSize(std::string_view text, int& width, int& height) {
  size_t cross = text.find('x');
  if (cross == text.npos) return false;
  width = Value(text.substr(0, cross)).toInt().value_or(0);
  height = Value(text.substr(cross + 1)).toInt().value_or(0);
  constexpr int largest = 8192;
  return width > 0 && height > 0 && width <= largest && height <= largest;
}

bool readSeconds(const char* text, float& seconds) {
  seconds = Value(text).toFloat().value_or(-1);
  return seconds >= 0;
}

// False when it is not understood.
bool take(std::string_view name, const char* value, Options& options) {
  if (name == "--data") return Files::UseData(value), true;
  if (name == "--server") return Config::UseServer(options.server = value);
  if (name == "--opened-by")
    return Push::OpenedBy = std::filesystem::absolute(value).string(), Files::Exists(value);
  if (name == "--link") return SocialNetwork::OpenedBy = value, true;
  if (name == "--png") return options.picture = value, true;
  if (name == "--tap") return options.taps.push_back(value), true;
  if (name == "--after") return readSeconds(value, options.after);
  if (name == "--patience") return readSeconds(value, options.patience);
  if (name == "--size") return readSize(value, options.width, options.height);
  return name == "--as" && Device::ActAs(value);
}

Options read(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; ++i) {
    const std::string name = arguments[i];
    if (name == "--help" || name == "-h") {
      options.help = true;
    } else if (name == "--offscreen") {
      options.offscreen = true;
    } else if (const char* value = ++i < count ? arguments[i] : "";
               !*value || !take(name, value, options)) {
      throw std::runtime_error("Not understood: " + name + " " + value + "\n--help tells what is.");
    }
  }
  const int widest = std::max(1, int(float(options.height) * Window::Widest));
  if (options.offscreen) options.width = std::min(options.width, widest);
  return options;
}

// Where nothing can be kept, every start would be another player.
void checkDataFolder() {
  Files::MakeFolder(Files::Data());
  if (access((Files::Data() / ".").c_str(), W_OK) != 0)
    throw std::runtime_error("Cannot write in the data folder " + Files::Data().string());
}

// Whether the node is on the screen with nothing above it; then a finger taps it.
bool tapped(const std::string& name) {
  Node* node = Scene::Find(name);
  const std::vector<Node*> under = node ? Interface::Under(node->toScreen()) : std::vector<Node*>();
  if (under.empty() || !under.front()->below(*node)) return false;
  Input::Press(Input::MouseFinger, node->toScreen());
  Input::Lift(Input::MouseFinger, node->toScreen());
  return true;
}

// While the window is made: what the first picture needs, and then what the first emoji does.
void readAhead() {
  std::thread([] {
    Fonts::App();
    SystemFonts::ReadAhead();
  }).detach();
  for (const char* name : {"bg_welcome", "logo", "bird"})
    if (auto sprite = Resources::Get<Sprite>(name)) sprite->texture->preload();
}

void giveIcon(Window& window) {
  constexpr int side = 128;
  auto give = [&window](const std::shared_ptr<Texture>& icon) {
    if (icon) window.setIcon(*icon->resized(side, side));
  };
  Texture::Decode(Resources::Read("pictures/app_icon.png").value_or(""), nextFrame, give);
}

// How many games on this server had a window here before this one. Each holds a byte locked of a
// file beside the server's own, which another server would write anew.
int placeAmongWindows(const Files::Path& server) {
  if (server.empty()) return 0;
  const Files::Path windows = server.parent_path() / "windows";
  const int file = open(windows.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);  // until the end
  struct flock lock {};
  lock.l_type = F_WRLCK;
  lock.l_len = 1;
  while (file >= 0 && fcntl(file, F_OFD_SETLK, &lock) != 0 && lock.l_start < 16) ++lock.l_start;
  return int(lock.l_start);
}

std::string title() {
  const std::string name = Game::Me ? Game::Me->name() : "";
  return name.empty() || name == "0" ? "Pellorin" : name + " - Pellorin";
}

std::string takePicture(const std::string& file) {
  const std::string png = Painter::Picture()->toPng();
  return !png.empty() && Files::Write(file, png) ? "" : "No picture was written to " + file;
}

// What went wrong, or "".
std::string run(Window& window, Options& options) {
  using Time = std::chrono::steady_clock;
  Clock& clock = Clock::App();
  clock.readSystem(true);
  double tappedAt = 0;
  while (!App::Quits()) {
    const auto began = Time::now();
    WindowEvents::Take(window);
    clock.readSystem();
    App::Frame();
    window.setTitle(title());
    if (!options.taps.empty() && tapped(options.taps.front())) {
      options.taps.pop_front();
      tappedAt = clock.now;
    } else if (!options.taps.empty()) {
      if (clock.now > tappedAt + options.patience) {
        if (!options.picture.empty()) takePicture(options.picture);  // what was there instead
        return "Nothing to tap: " + options.taps.front() + " did not come";
      }
    } else if (!options.picture.empty() && clock.now >= tappedAt + options.after) {
      return takePicture(options.picture);
    }
    window.show();
    // A little sooner than the screen, which then waits for its next picture.
    std::this_thread::sleep_until(began + std::chrono::duration<double>(0.92 / App::FrameRate));
  }
  return "";
}

[[noreturn]] void end(const std::string& problem) {
  if (!problem.empty()) fprintf(stderr, "%s\n", problem.c_str());
  fflush(nullptr);
  _Exit(problem.empty() ? 0 : 1);  // statics stay, since threads may still read them
}

// ./play may be started twice, and at the first start each game would make up a player of its own,
// of whom only one is kept. So the second waits here and reads what the first has written.
void settleWhoPlays() {
  const int folder = open(Files::Data().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  flock(folder, LOCK_EX);
  Device::Id();
  LocalStore::Save();
  close(folder);
}

}  // namespace

int main(int count, char** arguments) try {
  // ./play's lock is for the game alone: a browser that a link opens would hold it on.
  close_range(3, ~0U, CLOSE_RANGE_CLOEXEC);
  Options options = read(count, arguments);
  if (options.help) {
    fputs(Resources::Read("help.txt").value_or("").c_str(), stdout);
    return 0;
  }
  if (options.server.empty())
    throw std::runtime_error("No --server: start the game with ./play, which also starts one.");
  checkDataFolder();
  Log::Open(Files::Data());
  settleWhoPlays();
  readAhead();
  Window window("Pellorin", options.width, options.height, options.offscreen);
  if (!options.offscreen) {
    giveIcon(window);
    window.standAside(placeAmongWindows(options.server));
  }
  WindowEvents::Fit(window);
  Painter::Open(window);
  SoundDevice::Open();
  // Whoever connects one while the game plays in silence comes back to it then.
  App::Focused->listen(nullptr, [](bool isFocused) {
    if (isFocused) SoundDevice::Open();
  });
  Game::StartUp = BootStrap::Run;
  Scene::Load("Game");
  ScreenFade::Make();
  const std::string problem = run(window, options);
  App::End();
  Painter::Close();
  end(problem);
} catch (const std::exception& problem) {
  end(problem.what());
}
