#pragma once
#include "core/root/Context.h"
#include "engine/ui/InputField.h"
#include "main_screen/arrival/MainQueue.h"
#include "support/RealGame.h"

// The real main screen, for a player who has been there today already.
class Lobby : public testing::Test {
 public:
  static void SettleIn(RealGame& game) {  // the app runs, and nothing is due on arrival
    game.start();
    game.give("freebies", "1", {{"last", RealGame::Noon}});
    game.give("personal", "", {{"mainTutorial", 1}, {"tos_accepted", 1}});
  }

 protected:
  void settleIn() { SettleIn(game); }
  void arrive() {
    settleIn();
    game.enter();
    game.await(arrived);
    game.run(0.6f);
  }
  void wait(int seconds) { game.frame(4 * seconds, 0.25f); }  // in few, long frames
  static bool arrived() {
    auto queue = Context::Get<MainQueue>();
    return queue && queue->completed();
  }
  std::string message() {  // waits for one, reads it and closes it
    game.await("modalMessage");
    std::string text = game.text("modalMessage/body");
    game.touch("modalMessage/buttons/okay");
    return text;
  }

  void type(const std::string& path, const std::string& text) {  // in place of what stands there
    game.touch(path);
    InputField::Focused()->press(InputField::Key::All);
    InputField::Focused()->insert(text);
  }
  void look(const std::string& name) {  // once things have come to rest
    game.run(0.6f);
    game.picture(name + ".png");
  }

  RealGame game;
};
