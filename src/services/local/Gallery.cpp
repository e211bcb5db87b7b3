/*
 * Lets the player choose a picture on Question panels, behind a permission kept in LocalStore.
 * pick answers with the path of a file, or with "" when the permission is missing, no picture is
 * found or the player cancels. ask puts its question only while nothing is decided; openSettings
 * puts it regardless and can so change an earlier decision.
 */
#include "services/Gallery.h"

#include <cstdlib>

#include "base/Files.h"
#include "data/texts/Localization.h"
#include "engine/scene/App.h"
#include "engine/system/LocalStore.h"
#include "services/local/Question.h"

namespace {

// Shows the player's own pictures one after the other; who has none picks among those of the game.
class LocalGallery : public Gallery {
 public:
  Permission state() override {
    // The number of the enum value is what is stored, so the values of Permission must keep their
    // numbers.
    return Permission(LocalStore::Int(permission, int(Permission::Ask)));
  }

  void ask(std::function<void(Permission)> answer) override {
    if (state() != Permission::Ask) return nextFrame([answer, known = state()] { answer(known); });
    askToAllow(localized("Pellorin would like to see your pictures."), answer);
  }

  void pick(const std::string& title, const std::string&,
            std::function<void(const std::string&)> answer) override {
    if (state() != Permission::Granted) return nextFrame([answer] { answer(""); });
    show(title, pictures(), 0, answer);
  }

  bool canOpenSettings() override { return true; }
  void openSettings() override {
    // Nobody waits for this answer: the decision is stored, and state() reports it from then on.
    askToAllow(localized("Settings: may Pellorin see your pictures?"), [](Permission) {});
  }

 private:
  static constexpr const char* permission = "gallery.permission";

  static void askToAllow(const std::string& text, std::function<void(Permission)> answer) {
    auto decide = [answer](Permission decided) {
      // Stored before the answer, so that a caller who goes straight on to pick() finds the
      // permission granted.
      LocalStore::Set(permission, int(decided));
      answer(decided);
    };
    Question::Ask(text, {{"Allow", [=] { decide(Permission::Granted); }},
                         {"Don't allow", [=] { decide(Permission::Denied); }}});
  }

  static std::vector<Files::Path> pictures() {
    // getenv gives null when HOME is not set, and no path can be made from that.
    const char* home = getenv("HOME");
    std::vector<Files::Path> found = picturesIn(Files::Path(home ? home : "") / "Pictures", "");
    // The empty beginning lets every name through; among the game's own files only those with
    // "scene_" count.
    return found.empty() ? picturesIn(Files::App() / "resources/pictures", "scene_") : found;
  }
  static std::vector<Files::Path> picturesIn(const Files::Path& folder,
                                             std::string_view beginning) {
    std::vector<Files::Path> found;
    for (const std::string& name : Files::List(folder)) {
      auto ending = Files::Path(name).extension();
      if (name.starts_with(beginning) &&
          (ending == ".png" || ending == ".jpg" || ending == ".jpeg"))
        found.push_back(folder / name);
    }
    return found;
  }

  static void show(const std::string& title, std::vector<Files::Path> all, size_t at,
                   std::function<void(const std::string&)> answer) {
    // Without this the remainder below would divide by zero.
    if (all.empty()) return nextFrame([answer] { answer(""); });
    // "Next" counts on without end and the remainder wraps it: with 3 pictures, 3 % 3 = 0 shows
    // the first again.
    std::string file = all[at % all.size()].string();
    Question::Ask(title,
                  {{"Take this one", [=] { answer(file); }},
                   {"Next", [=] { show(title, all, at + 1, answer); }},
                   {"Cancel", [=] { answer(""); }}},
                  file);
  }
};

}  // namespace

std::shared_ptr<Gallery> Gallery::Local() { return std::make_shared<LocalGallery>(); }
