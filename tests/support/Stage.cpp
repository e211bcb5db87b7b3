/*
 * Runs the app inside a test, frame by frame, and offers eyes and fingers for it. The constructor
 * clears all globals and begin() redirects data, network, log, sounds and web addresses to the
 * test; end() waits for work in the background before it clears everything again. In between,
 * nothing moves unless frame() is called, which each touch does too. Paths name nodes for looking
 * and touching alike, and both go through node().
 */
#include "support/Stage.h"

#include <unistd.h>
#include <algorithm>

#include "base/Files.h"
#include "base/Global.h"
#include "base/Log.h"
#include "base/Random.h"
#include "engine/draw/Texture.h"
#include "engine/draw/Window.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/sound/SoundSource.h"
#include "engine/system/Device.h"
#include "engine/system/Screen.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Group.h"
#include "engine/ui/Input.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Painter.h"
#include "engine/ui/Text.h"
#include "match/computer/AIMove.h"
#include "server/start/Config.h"
#include "services/local/Question.h"
#include "support/Left.h"
#include "support/SoundLog.h"
#include "tutorial/engine/Tutorial.h"

// The process id keeps tests that run side by side out of each other's data.
static const Files::Path& dataFolder() {
  static const Files::Path folder =
      std::filesystem::temp_directory_path() / ("pellorin-test-" + std::to_string(getpid()));
  return folder;
}

Stage::Stage() {
  Random::Repeat(1);  // first, for the sources that begin anew
  GlobalState::ResetAll();
  SoundLog::Current = {};
  begin();
}

Stage::~Stage() { end(); }

void Stage::begin() {
  _server = std::make_unique<FakeServer>();
  // Removed first, since a process that died may have left a folder under the same id.
  Files::Remove(dataFolder());
  Files::MakeFolder(dataFolder());
  Files::UseData(dataFolder());
  Config::Server = "http://127.0.0.1:9";  // nobody there, and nothing leaves this machine
  Template::Strict = true;
  Tutorial::Enabled = false;
  Log::Deliver();
  _logged = Log::Added->add([this](const std::string& text, const std::string&, Log::Level level) {
    _log.push_back(text);
    // Lower levels are only recorded. An expected part is not used up: it excuses each later error
    // that contains it.
    if (level < Log::Level::Error) return;
    for (const std::string& part : _expected)
      if (text.find(part) != std::string::npos) return;
    ADD_FAILURE() << "Logged: " << text;
  });
  Device::Opener = [this](const std::string& address) { _opened.push_back(address); };
  _played = SoundSource::Played->add(
      [this](SoundSource& source) { _sounds.push_back(source.clip->name); });
  SoundLog::Current.begin();
  // Views count on them. Those of a scene that is loaded give way.
  for (auto player : {"shared/soundPlayer", "shared/musicPlayer"})
    Resources::Get<Template>(player)->make();
}

// The app ends first, so that it starts no new work while the searches and textures are awaited.
// The log is delivered before the globals are reset, while the listener from begin() can still
// count a late error against this test.
void Stage::end() {
  App::End();
  AIMove::AwaitSearches();
  Texture::Finish();  // what is still being read would reach the next test
  Log::Deliver();
  GlobalState::ResetAll();
  Files::Remove(dataFolder());
}

int Stage::played(const std::string& sound) const {
  return int(std::ranges::count(_sounds, sound));
}

void Stage::frame(int count, float seconds) {
  for (; count > 0; --count) {
    // A search is finished before the clock moves, so its result falls into the same frame on a
    // slow machine as on a fast one.
    AIMove::AwaitSearches();
    Clock::App().advance(seconds);
    App::Frame();
  }
}

// Rounded to whole frames: 1.2 seconds are 72 of them, and anything below half a frame is none.
void Stage::run(float seconds) { frame(int(seconds * 60 + 0.5f)); }

// Tries the whole path first, then ever shorter beginnings. For "a/b/c" it asks the scene for
// "a/b/c", then for "a/b" and looks for "c" below it, then for "a" and looks for "b/c". It throws
// when no beginning leads to the node, so callers need no check for null.
Node& Stage::node(std::string_view path) const {
  // What is hidden can be looked at too, from the nearest shown node above it.
  for (size_t end = path.size(); end && end != path.npos; end = path.rfind('/', end - 1))
    if (Node* above = Scene::Find(path.substr(0, end)))
      if (Node* found = above->find(path.substr(std::min(end + 1, path.size())))) return *found;
  throw std::runtime_error("No node " + std::string(path) + " is shown");
}

void Stage::screen(float width, float height, std::optional<Rect> safeArea) {
  Screen::Fit(width, height, 400, safeArea.value_or(Rect{0, 0, width, height}));
}

Node& Stage::canvas() {
  if (_canvas) return *_canvas;
  Node& camera = Node::Make("camera");
  camera.setPosition({0, 0, -10});
  camera.add<Camera>().main = true;
  _canvas = Node::Make("canvas");
  _canvas->add<Canvas>();
  return *_canvas;
}

// --- Looking ---

std::string Stage::text(std::string_view path) const {
  const Text* text = node(path).below<Text>();
  if (!text) throw std::runtime_error("No text at " + std::string(path));
  return text->text();
}

std::string Stage::reads(std::string_view path) const {
  std::string all;
  for (const Text* text : node(path).allBelow<Text>()) {
    // The rest is to come.
    const std::string written = text->text().substr(0, text->text().find("<color=#00000000>"));
    if (text->node().shown() && !written.empty()) all += (all.empty() ? "" : " | ") + written;
  }
  return all;
}

float Stage::alpha(std::string_view path) const {
  const Node& seen = node(path);
  const Graphic* graphic = seen.get<Graphic>();
  // A graphic at 0.5 under groups that come to 0.5 gives 0.25; a node without a graphic has only
  // its groups.
  return Group::On(seen).alpha * (graphic ? graphic->alpha() : 1);
}

void Stage::answer(const std::string& choice) { Question::Answers->push_back(choice); }

std::shared_ptr<Texture> Stage::picture(const std::string& name) {
  Painter::Close();  // a bench may be drawing into a window of its own
  // The screen is measured in units, so the window needs their scale to have the size in pixels.
  Window window("Test", int(Screen::Width * Screen::Scale), int(Screen::Height * Screen::Scale),
                true);
  Painter::Open(window);
  auto picture = Painter::Picture();
  Painter::Close();
  Files::Write(leftIn("pictures") / name, picture->toPng());
  return picture;
}

// --- Touching ---

Vector Stage::pixel(Vector worldPoint) { return Camera::Main()->worldToScreen(worldPoint); }

Vector Stage::where(const Place& place) const {
  const Vector at = place.path.empty() ? place.point : node(place.path).toScreen();
  return {at.x, at.y};  // a finger has no depth
}

void Stage::press(const Place& place, int finger) {
  // Both the point and what lies under it are taken before the press, which may move or remove the
  // node. A cover is reported but the touch goes on, so the test shows what follows from it.
  Vector at = where(place);
  auto under = Interface::Under(at);
  if (!place.path.empty() && !under.empty() && !under.front()->below(node(place.path)))
    ADD_FAILURE() << place.path << " cannot be touched: " << under.front()->path()
                  << " lies over it";
  SoundLog::Current.touched(under.empty() ? "the world" : under.front()->path());
  _fingers[finger] = at;
  Input::Press(finger, at);
  frame();
}

void Stage::moveTo(const Place& place, int finger) {
  _fingers[finger] = where(place);
  Input::Move(finger, _fingers[finger]);
  frame();
}

// A finger is lifted where it was last pressed or moved to, even if the node it touched has moved
// since.
void Stage::lift(int finger) {
  Input::Lift(finger, _fingers[finger]);
  frame();
}

void Stage::tap(const Place& place) {
  press(place);
  lift();
}
