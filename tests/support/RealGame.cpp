/*
 * Runs the app and its server in one process and on one clock: a subscription steps the server in
 * the Net stage of each frame, so neither moves unless frames are run. Everything that waits does
 * so by running frames until a condition holds, and fails with a picture when it does not.
 * launch() is the base of every start, and ends the old app before it begins another.
 */
#include "support/RealGame.h"

#include <unistd.h>

#include <thread>

#include "base/Files.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "engine/ui/Interface.h"

#include "main_screen/welcome/BootStrap.h"
#include "support/Left.h"
#include "tutorial/engine/Tutorial.h"

// The process number keeps tests that run side by side out of each other's files.
static Files::Path gameFolder() {
  return std::filesystem::temp_directory_path() / ("pellorin-game-" + std::to_string(getpid()));
}

// The comma removes what an earlier game of this process left, before the server gets its folder.
RealGame::RealGame() : backend((Files::Remove(gameFolder()), gameFolder() / "server")) {
  // Comes before connect(), which starts the server and runs its regular jobs by this clock.
  Clock::App().utc = Noon;
  backend.connect();
}

RealGame::~RealGame() {
  end();  // while the server is still there
  Files::Remove(gameFolder());
}

void RealGame::launch(double secondsLater, const std::string& device) {
  // Taken from the old app's clock and set only after the restart, so that nothing done to the
  // clock in between counts.
  double utc = Clock::App().utc + secondsLater;
  if (std::exchange(_isLaunched, true)) {
    backend.cutSockets();  // first: a killed app says no farewell
    end();
    begin();
  }
  Clock::App().utc = utc;
  Files::MakeFolder(gameFolder() / device);
  Files::UseData(gameFolder() / device);
  // Drops the answers still owed to the old app as well.
  backend.connect();
  _stepped = App::EachFrame(FrameStage::Net).add([this] { backend.step(); });
  Tutorial::Enabled = withTutorials;
  Game::StartUp = BootStrap::Run;
  Scene::Load("Game");
}

void RealGame::start(double secondsLater, const std::string& device) {
  launch(secondsLater, device);
  await([] { return BootStrap::Complete.get(); });
}

void RealGame::enter() {
  if (!_isLaunched) start();
  Game::reloadScene("contextMain");
  frame(2);
  await("contextMain");
}

void RealGame::pass(double seconds) {
  // `now`, by which goOnUntil() measures, is not set here. A regular job of the server that fell
  // due several times during the jump runs once in the next frame, not once for each time missed.
  Clock::App().utc += seconds;
  Clock::App().real += seconds;
  frame();
}

int64_t RealGame::me() const { return std::stoll(Game::Me->id()); }

void RealGame::give(std::string_view set, std::string_view key, const Map& columns) {
  List instructions;
  backend.change([&](backend::Rows& rows) {
    rows.follow(backend::player(me()));
    for (auto [column, value] : columns)
      rows.row(backend::player(me()), set, key).set(column, value);
    // The app gets the instructions that the rows recorded, so both sides make the same change.
    instructions = rows.instructions();
  });
  // Once it is saved: the app may ask at once.
  OstrandAuthorityServer::Apply(Map{{"ins", instructions}});
}

bool RealGame::waitFor(const std::function<bool()>& done, float seconds) {
  // Counts game time at 60 frames a second: 60 seconds are up to 3600 looks. With 0 seconds this
  // loop is skipped and only the grace below remains.
  for (int frames = 0; frames < seconds * 60; ++frames) {
    if (done()) return true;
    frame();
  }
  // A worker thread on a busy machine may still owe something; half a minute is enough for it.
  for (int tries = 0; tries < 3000 && !done(); ++tries) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    // Frames of no length let results arrive without moving the game's time on.
    frame(1, 0);
  }
  return done();
}

void RealGame::giveUp(const std::string& what) {
  picture("gave_up.png");
  throw std::runtime_error("Waited in vain for " + what + "; see " +
                           (leftIn("pictures") / "gave_up.png").string());
}

void RealGame::await(const std::function<bool()>& done, float seconds,
                     std::source_location caller) {
  if (!waitFor(done, seconds)) giveUp(caller.file_name() + (":" + std::to_string(caller.line())));
}

Node& RealGame::await(std::string_view path, float seconds) {
  if (!waitFor([&] { return Scene::Find(path) != nullptr; }, seconds)) giveUp(std::string(path));
  return *Scene::Find(path);
}

bool RealGame::CanTouch(std::string_view path) {
  Node* target = Scene::Find(path);
  if (!target) return false;
  // The foremost node at this place must belong to the target's branch, so anything laid over the
  // target makes it untouchable.
  auto under = Interface::Under(target->toScreen());
  return !under.empty() && under.front()->below(*target);
}

void RealGame::touch(std::string_view path, float seconds) {
  std::string obstacle;
  Vector before;
  // `obstacle` is set ahead of each test, so that after a timeout it names the one that failed
  // last.
  auto isFree = [&] {
    Node* target = Scene::Find(path);
    obstacle = "is not shown";
    if (!target) return false;
    Vector at = target->toScreen();
    obstacle = "keeps moving";
    // Compares with the place at the previous look; half a unit of drift still passes as standing
    // still.
    if ((std::exchange(before, at) - at).length() > 0.5f) return false;
    auto under = Interface::Under(at);
    obstacle = under.empty() ? "takes no touches" : "lies under " + under.front()->path();
    return !under.empty() && under.front()->below(*target);
  };
  if (!waitFor(isFree, seconds)) giveUp(std::string(path) + ", which " + obstacle);
  tap(path);
}

void RealGame::goOnUntil(const std::function<bool()>& done, std::source_location caller) {
  // The order is the priority: the first one that can be touched is tapped.
  static constexpr const char* onwards[] = {"modalItemsReceived/StateDone/claim",
                                            "modalPackOpen/StateDone/claim",
                                            "modalFreebie/buttons",
                                            "modalMessage/buttons/okay",
                                            "modalSaleMainQueue/close",
                                            "modalPreGameAdPlacement/buttons/no",
                                            "modalRating/buttons/StateEnjoyingGame/no",
                                            "modalRating/buttons/StateGiveFeedback/no",
                                            "modalLowSpells/body/StateSpells/buttons/anyway",
                                            "modalLowSpells/body/StateInspire/buttons/anyway",
                                            "sharedPostGame/offer/cancel",
                                            "sharedWinGifts/open",
                                            "sharedTierProgress/buttons/lobby",
                                            "sharedPreMinigame/StateSkip"};
  // Each round runs three frames of 0.1 seconds, so there is one tap at most in 0.3 seconds of
  // game time, and the screen can react before the next look.
  for (const double end = Clock::App().now + 600; !done() && Clock::App().now < end;
       frame(3, 0.1f)) {
    if (Scene::Find("DialogTapBlocker")) {
      tap(Vector{540, 900});
    } else if (auto button = std::ranges::find_if(onwards, CanTouch); button != std::end(onwards)) {
      tap(*button);
    }
  }
  // Returns at once if it holds by now. Otherwise it runs no more game time, only the grace for
  // worker threads, and then throws with the place of the caller.
  await(done, 0, caller);
}

void RealGame::goOnUntil(std::string_view path, std::source_location caller) {
  goOnUntil([path] { return Scene::Find(path) != nullptr; }, caller);
}

void RealGame::goOnFor(float seconds) {
  goOnUntil([end = Clock::App().now + seconds] { return Clock::App().now > end; });
}
