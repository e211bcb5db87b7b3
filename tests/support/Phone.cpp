/*
 * Drives the game through commands to the browser. Touches and keys go in as input actions, so the
 * page handles them like a user's, while questions call functions that the game exports and read
 * back JSON. Since the game runs in another process at its own pace, the methods that need a
 * settled screen ask repeatedly and compare two answers before they touch anything.
 */
#include "support/Phone.h"

#include <thread>

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Json.h"
#include "base/Utf8.h"
#include "engine/draw/Texture.h"
#include "support/Left.h"

using namespace std::chrono_literals;

Phone::Phone(const Files::Path& profile) : _browser(Browser::Open(profile)) {}

void Phone::open(const std::string& address, const std::string& before) {
  // The mark joins a fragment that is there already: "page#a" becomes "page#a-held", and "page"
  // becomes "page#held". The script below calls Module.begin() itself, once `before` has run.
  const std::string held = address.find('#') == std::string::npos ? "#held" : "-held";
  _browser->tell(Browser::Navigate, {{"url", address + held}});
  // Browsers made for a desk say that nobody can touch them, and some make clicks of our touches.
  // The page would ask for no keyboard, and a way back would lead out of it.
  run("if (!navigator.maxTouchPoints) {"
      "  const has = { configurable: true, get: () => 5 };"
      "  Object.defineProperty(Navigator.prototype, 'maxTouchPoints', has);"
      "  history.pushState('playing', '')"
      "}" +
      before + "; Module.begin()");
}

Value Phone::run(const std::string& script) {
  return _browser->tell(Browser::Run, {{"script", script}, {"args", List()}});
}

std::shared_ptr<Texture> Phone::picture(const std::string& name) {
  const std::string png =
      Digest::FromBase64(_browser->tell(Browser::TakePicture).text()).value_or("");
  // Written before it is decoded, so the file is there to look at even when decoding fails.
  Files::Write(leftIn("pictures") / name, png);
  return Texture::Decode(png);
}

Value Phone::ask(const std::string& question) {
  // Until the canvas has a class the answer is null, which callers get as an empty value and may
  // ask again. Otherwise the answer is text on the module's heap: it is copied into a JavaScript
  // string first, and freed after that.
  const std::string script =
      "if (!window.Module || !Module.runs || !Module.canvas.className) return null;"  // unseen
      "const answer = " +
      question + ", text = UTF8ToString(answer); _free(answer); return text;";
  return Json::ReadOrNone(run(script).text());
}

std::optional<Vector> Phone::place(const std::string& question) {
  const Value place = ask(question);
  if (place.size() != 2) return {};
  return Vector{place.at(0).toFloat().value_or(0), place.at(1).toFloat().value_or(0)};
}

std::optional<Vector> Phone::placeOf(const std::string& path) {
  return place("_webPlaceOf(web.text('" + path + "'))");
}

void Phone::drag(Vector from, Vector to) {
  auto move = [](Vector at, int milliseconds) {
    return Map{
        {"type", "pointerMove"}, {"duration", milliseconds}, {"x", int(at.x)}, {"y", int(at.y)}};
  };
  auto pause = [](int milliseconds) { return Map{{"type", "pause"}, {"duration", milliseconds}}; };
  // A drag lasts 60 + 300 + 60 = 420 milliseconds. For a tap both places are the same and the move
  // takes no time, which leaves 120.
  const List steps{move(from, 0), Map{{"type", "pointerDown"}, {"button", 0}},
                   pause(60),     move(to, from == to ? 0 : 300),
                   pause(60),     Map{{"type", "pointerUp"}, {"button", 0}}};
  const Map finger{{"type", "pointer"},
                   {"id", "finger"},
                   {"parameters", Map{{"pointerType", "touch"}}},
                   {"actions", steps}};
  _browser->tell(Browser::Act, {{"actions", List{finger}}});
}

void Phone::type(const std::string& text) {
  const std::string enter = "\uE007";  // Firefox takes a line break for a letter
  List steps;
  // Goes by whole characters and not by bytes, as a key value must not be half of a UTF-8
  // sequence.
  for (const std::string& letter : Utf8::Elements(text))
    for (const char* kind : {"keyDown", "keyUp"})
      steps.push_back(Map{{"type", kind}, {"value", letter == "\n" ? enter : letter}});
  _browser->tell(Browser::Act,
                 {{"actions", List{Map{{"type", "key"}, {"id", "keys"}, {"actions", steps}}}}});
}

void Phone::await(const std::string& what, const std::function<bool()>& done) {
  // Real time, not the game's, as the browser runs on its own clock.
  const auto hopeless = std::chrono::steady_clock::now() + 10min;
  while (!done()) {
    if (std::chrono::steady_clock::now() > hopeless) {
      picture("gave_up.png");
      throw std::runtime_error("Waited in vain for " + what + "; see " +
                               (leftIn("pictures") / "gave_up.png").string());
    }
    std::this_thread::sleep_for(100ms);
  }
}

// On a busy machine much time may pass between two of them.
void Phone::passFrames() {
  // The callback comes after six animation frames: the count goes from 6 to 0 with a request each
  // time, and the seventh call finds 0 and reports done.
  const std::string script =
      "const done = arguments[0]; let count = 6; (function next() { count-- ? "
      "requestAnimationFrame(next) : done(); "
      "})()";
  _browser->tell(Browser::RunUntilDone, {{"script", script}, {"args", List()}});
}

void Phone::touch(const std::string& path) {
  // Needs two places in a row less than a point apart, so at least two looks. When the node cannot
  // be found in between, `now` is empty and the comparison starts over.
  std::optional<Vector> before, now;
  await(path, [&] {
    passFrames();
    before = std::exchange(now, placeOf(path));
    return now && before && distance(*now, *before) < 1;
  });
  tap(*now);
}

void Phone::lay(const Value& drags) {
  for (const Value& each : drags.list()) {
    // Each entry holds four numbers: x and y of the start, then x and y of the end.
    auto number = [&](size_t i) { return each.at(i).toFloat().value_or(0); };
    drag({number(0), number(1)}, {number(2), number(3)});
    std::this_thread::sleep_for(300ms);
  }
}

void Phone::layBestWord() {
  Value before, drags;
  do {  // until all tiles have come to rest
    // Emptying `drags` keeps the last suggestion in `before`. In the first round that is no list,
    // so the loop runs at least twice and ends when two suggestions in a row are equal. A tile
    // still moving would change its starting point, and the drag would miss it.
    before = std::exchange(drags, {});
    run("_webSuggest()");
    await("a move", [&] { return (drags = ask("_webSuggested()")).isList(); });
    passFrames();
  } while (!(drags == before));
  lay(drags);
  passFrames();
  // When the button cannot be touched, the tiles stay where they are and nothing is submitted.
  if (auto submit = placeOf("submitArea/submit")) tap(*submit);
}
