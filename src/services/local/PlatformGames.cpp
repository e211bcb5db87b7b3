/*
 * Plays a game service with one fixed player and keeps his state in LocalStore. signIn sets a flag
 * that the others look at: without it the id, name and proof are "" and new scores and
 * achievements are dropped. These are two JSON maps, each under its own key, which note() reads,
 * changes and writes back as a whole.
 */
#include "services/PlatformGames.h"

#include "base/Digest.h"
#include "base/Json.h"
#include "base/Random.h"
#include "data/texts/Localization.h"
#include "engine/scene/App.h"
#include "engine/scene/Timer.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "services/local/Question.h"

namespace {

// One sample player per data folder, who stays signed in once he was.
class LocalGames : public PlatformGames {
 public:
  void signIn(std::function<void(bool)> answer) override {
    if (signedIn()) return nextFrame([answer] { answer(true); });
    auto enter = [answer] {
      // Set before the answer, so that playerId() and playerName() are already filled in when the
      // caller asks for them there.
      LocalStore::Set("games.signedIn", 1);
      answer(true);
    };
    // With the slow choice the flag, too, is set only when the timer fires; until then the player
    // counts as signed out.
    Question::Ask(localized("The game service of this phone knows you as {0}.", {name}),
                  {{"Sign in", enter},
                   {"Not now", [answer] { answer(false); }},
                   {"Sign in, but slowly", [enter] { Timer::After(nullptr, 10, enter); }}});
  }
  std::string playerId() override {
    return signedIn() ? "G:" + Digest::Md5("games" + Device::Id()) : "";
  }
  std::string playerName() override { return signedIn() ? name : ""; }
  void proof(std::function<void(const std::string&)> answer) override {
    // Random, not derived from the device's id like playerId(), and made at the first request
    // after signing in; later requests find it in the store.
    if (signedIn() && LocalStore::Secret(secret).empty())
      LocalStore::SetSecret(secret, Digest::Base64(Random::Secure(32)));
    nextFrame([answer, proof = signedIn() ? LocalStore::Secret(secret) : ""] { answer(proof); });
  }

  void score(const std::string& board, int64_t number) override { note(boards, board, number); }
  void achievement(const std::string& id, double percent) override {
    note("games.achievements", id, percent);
  }
  void showBoards() override {
    std::string text = localized("Your scores");
    Value scores = noted(boards);
    for (auto [board, score] : scores.map())
      text += "\n" + std::string(board) + ": " + *score.toText();
    Question::Ask(text, {{"Close"}});
  }

 private:
  static constexpr const char *name = "Robin", *secret = "games.proof", *boards = "games.boards";

  static bool signedIn() { return LocalStore::Int("games.signedIn") == 1; }
  static Value noted(const char* key) { return Json::ReadOrNone(LocalStore::Text(key)); }
  static void note(const char* key, const std::string& what, const Value& value) {
    if (!signedIn()) return;
    Map all = noted(key).map();
    // The latest number replaces the former one, even a higher one: 500 and then 300 leaves 300.
    all.set(what, value);
    LocalStore::Set(key, Json::Write(all));
  }
};

}  // namespace

std::shared_ptr<PlatformGames> PlatformGames::Local() { return std::make_shared<LocalGames>(); }
