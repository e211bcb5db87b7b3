#pragma once
#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/Clock.h"
#include "engine/scene/App.h"
#include "engine/scene/Scene.h"
#include "support/FakeServer.h"

class Texture;

// A whole small app without window, sound card or network, for one test: fixed frames, a clock that
// stands still between them, every Global at its first value, an empty data folder. An error logged
// during the test fails it unless expected.
class Stage {
 public:
  Stage();
  ~Stage();

  void frame(int count = 1, float seconds = 1.0f / 60);
  void run(float seconds);  // in frames of 1/60

  // In the pixels of a phone with this safe area: {left, bottom, width, height}.
  void screen(float width, float height, std::optional<Rect> safeArea = {});
  Node& canvas();  // over the whole screen, with a main camera beside it; made when first asked for

  Node& node(std::string_view path) const;        // fails the test when there is none
  std::string text(std::string_view path) const;  // of that node, or the first below it
  // All that a player reads there: "x500 | $0.99 USD".
  std::string reads(std::string_view path) const;
  float alpha(std::string_view path) const;  // as seen, with all groups above

  // Real touches, at the middle of a node or at a point of the screen. One that would not reach the
  // named node fails the test. Each runs a frame.
  struct Place {
    Place(std::string_view path) : path(path) {}
    Place(const char* path) : path(path) {}
    Place(Vector point) : point(point) {}
    std::string path;
    Vector point;
  };
  void tap(const Place& place);
  void press(const Place& place, int finger = 0);
  void moveTo(const Place& place, int finger = 0);
  void lift(int finger = 0);
  static Vector pixel(Vector worldPoint);  // through the main camera

  FakeServer& server() { return *_server; }
  // To the next question of a store, a sign-in and the like: the text of a button.
  void answer(const std::string& choice);

  // What is on the screen now; also left in build/pictures for whoever wants to look.
  std::shared_ptr<Texture> picture(const std::string& name);
  const std::vector<std::string>& log() const { return _log; }
  // What was played, by the names of the clips; music too.
  const std::vector<std::string>& sounds() const { return _sounds; }
  int played(const std::string& sound) const;                         // how often
  const std::vector<std::string>& opened() const { return _opened; }  // web addresses
  void expectError(std::string part) { _expected.push_back(std::move(part)); }

 protected:
  void begin();
  void end();  // what was there is forgotten, as when a process ends

 private:
  Vector where(const Place& place) const;

  std::unique_ptr<FakeServer> _server;
  std::map<int, Vector> _fingers;
  Ref<Node> _canvas;
  std::vector<std::string> _log, _expected, _sounds, _opened;
  Subscription _logged, _played;
};
