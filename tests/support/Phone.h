#pragma once
#include <functional>
#include <optional>
#include <string>

#include "base/Files.h"
#include "base/Value.h"
#include "base/Vector.h"
#include "support/Browser.h"

class Texture;

// The game in a real browser without a window, touched like a phone. Places are points of the page.
class Phone {
 public:
  explicit Phone(const Files::Path& profile);  // what the browser keeps from visit to visit

  // Runs the JavaScript before the game begins.
  void open(const std::string& address, const std::string& before = "");
  Value run(const std::string& script);                       // JavaScript; what it returns
  std::shared_ptr<Texture> picture(const std::string& name);  // also into build/pictures

  std::optional<Vector> placeOf(const std::string& path);  // of a node, where it can be touched now
  std::optional<Vector> place(const std::string& question);  // that the page answers with [x, y]
  void tap(Vector at) { drag(at, at); }
  void drag(Vector from, Vector to);
  void type(const std::string& text);

  // Throws after some minutes.
  void await(const std::string& what, const std::function<bool()>& done);
  void touch(const std::string& path);  // once it stands still

  // See platform/web/walk/Walk.cpp.
  Value ask(const std::string& question);
  Map match() { return ask("_webMatch()").map(); }
  void lay(const Value& drags);
  void layBestWord();  // and submits it

 private:
  void passFrames();

  std::unique_ptr<Browser> _browser;
};
