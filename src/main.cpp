#include <charconv>
#include <chrono>
#include <cstdio>
#include <deque>
#include <string>
#include <string_view>
#include <thread>

#include "base/Clock.h"
#include "base/Files.h"
#include "base/Log.h"
#include "core/root/Game.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/draw/Window.h"
#include "engine/scene/App.h"
#include "engine/scene/Node.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Scene.h"
#include "engine/sound/SoundDevice.h"
#include "engine/system/Device.h"
#include "engine/text/Fonts.h"
#include "engine/ui/Input.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Painter.h"
#include "engine/ui/WindowEvents.h"
#include "server/start/BootStrap.h"
#include "server/start/Config.h"
#include "services/Push.h"

namespace {

struct Options {
  int width = 540, height = 960;
  bool offscreen = false;
  std::string picture;  // written after `after` seconds, which ends the game
  float after = 3;
  std::deque<std::string> taps;
};

constexpr const char* usage = R"(Pellorin

  --data DIR          keeps everything there, so another folder is another player
  --server FILE       the game server to play on: the file server.json in its data folder
  --size WxH          of the window, in pixels
  --as android        behaves as on that phone; or iphone
  --opened-by FILE    as if the player had opened this notification: {"title": "", "body": "", "data": {}}
  --png FILE          writes a picture after some seconds and ends
  --after SECONDS     how many (3), from the start or the last tap on
  --tap NODE          taps it as soon as it can be touched; several are tapped one after the other
  --offscreen         needs no screen
)";

bool readSize(std::string_view text, int& width, int& height) {
  size_t cross = text.find('x');
  if (cross == text.npos) return false;
  std::from_chars(text.data(), text.data() + cross, width);
  std::from_chars(text.data() + cross + 1, text.data() + text.size(), height);
  return width > 0 && height > 0;
}

// False when something in it is not understood.
bool read(int count, char** arguments, Options& options) {
  for (int i = 1; i < count; ++i) {
    std::string_view name = arguments[i];
    if (name == "--offscreen") {
      options.offscreen = true;
      continue;
    }
    if (i + 1 == count) return false;
    const char* value = arguments[++i];
    if (name == "--data")
      Files::UseData(value);
    else if (name == "--server" && Config::UseServer(value))
      continue;
    else if (name == "--opened-by")
      Push::OpenedBy = std::filesystem::absolute(value).string();
    else if (name == "--png")
      options.picture = value;
    else if (name == "--tap")
      options.taps.push_back(value);
    else if (name == "--after")
      options.after = float(atof(value));
    else if (name == "--size" && readSize(value, options.width, options.height))
      continue;
    else if (name == "--as" && Device::ActAs(value))
      continue;
    else
      return false;
  }
  return true;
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

// What the first picture needs is read while the window is made.
void readAhead() {
  std::thread([] { Fonts::App(); }).detach();
  for (const char* name : {"bg_welcome", "logo", "bird"})
    if (auto sprite = Resources::Get<Sprite>(name)) sprite->texture->preload();
}

void run(Window& window, Options& options) {
  using Time = std::chrono::steady_clock;
  Clock& clock = Clock::App();
  clock.readSystem(true);
  double ends = options.after;
  while (!App::Quits()) {
    const auto began = Time::now();
    WindowEvents::Take(window);
    clock.readSystem();
    App::Frame();
    if (!options.taps.empty()) {
      ends = clock.now + options.after;
      if (tapped(options.taps.front())) options.taps.pop_front();
    } else if (!options.picture.empty() && clock.now >= ends) {
      Files::Write(options.picture, Painter::Picture()->toPng());
      App::Quit();
    }
    window.show();
    std::this_thread::sleep_until(began + std::chrono::duration<double>(1.0 / (App::FrameRate + 5)));
  }
}

}  // namespace

int main(int count, char** arguments) {
  Options options;
  if (!read(count, arguments, options)) return fputs(usage, stderr), 1;
  Log::Open(Files::Data());
  try {
    readAhead();
    Window window("Pellorin", options.width, options.height, options.offscreen);
    WindowEvents::Fit(window);
    Painter::Open(window);
    SoundDevice::Open();
    Game::StartUp = BootStrap::Run;
    Scene::Load("Game");
    run(window, options);
    App::End();
    Painter::Close();
  } catch (const std::exception& problem) {
    return fprintf(stderr, "%s\nWithout a screen: --offscreen --png FILE\n", problem.what()), 1;
  }
  fflush(nullptr);
  _Exit(0);  // statics stay, since threads may still read them
}
