/*
 * Keeps one running list of touches, views and sounds, and writes the same entries to a file when
 * SOUNDS is set. Sounds arrive by subscription, while views are found by comparing the shown tree
 * with that of the frame before. The list, the file and the wish to watch outlast a new start of
 * the app; begin() only renews the subscriptions.
 */
#include "support/SoundLog.h"

#include <algorithm>
#include <iomanip>

#include "base/Clock.h"
#include "base/Files.h"
#include "engine/scene/App.h"
#include "engine/scene/Scene.h"
#include "engine/sound/SoundSource.h"
#include "support/Left.h"

SoundLog SoundLog::Current;

void SoundLog::begin() {
  _played =
      SoundSource::Played->add([this](SoundSource& source) { write('*', source.clip->name); });
  if (getenv("SOUNDS") && !_file.is_open()) {
    Files::MakeFolder(leftIn("sounds"));
    _file.open(leftIn("sounds") / "log.txt");
  }
  // A watch asked for earlier goes on after a new start, and a file has views in it too.
  if (_watches || _file.is_open()) watch();
}

void SoundLog::watch() {
  _watches = true;
  _framed = App::EachFrame(FrameStage::Net).add([this] { look(); });
}

void SoundLog::write(char sign, std::string_view what) {
  _entries.push_back({Clock::App().now, sign, std::string(what)});
  if (!_file.is_open()) return;
  _file << std::fixed << std::setprecision(2) << std::setw(8) << Clock::App().now << ' ' << sign
        << ' ' << what << std::endl;
}

// Views and the states of their machines bear such names; the rest of the tree is their furniture.
static bool isView(const Node& node) {
  static constexpr const char* beginnings[] = {"State", "context", "effect_", "modal", "shared"};
  return std::ranges::any_of(beginnings,
                             [&](auto beginning) { return node.name.starts_with(beginning); });
}

void SoundLog::collect(const Node& node, std::set<std::string>& views) {
  // A hidden node hides its whole branch, so nothing below it counts as a view.
  if (!node.shown()) return;
  if (isView(node)) views.insert(node.path());
  for (const Node* child : node.children()) collect(*child, views);
}

// At the first look _seen is empty, so all that is shown already is logged as coming.
void SoundLog::look() {
  std::set<std::string> views;
  for (const Node* root : Scene::Roots()) collect(*root, views);
  for (const std::string& path : _seen)
    if (!views.contains(path)) write('-', path);
  for (const std::string& path : views)
    if (!_seen.contains(path)) write('+', path);
  _seen = std::move(views);
}
