#pragma once
#include <functional>
#include <source_location>

#include "support/RealServer.h"
#include "support/Stage.h"

// The whole app against the real backend, both on the clock of the stage.
//
//   RealGame game;
//   game.start();
//   game.give("currencies", "2", {{"amount", 500}});
//   game.enter();
//   game.touch("navigator/shop");
class RealGame : public Stage {
 public:
  // Of Wednesday, 7 January 2026, when every test begins.
  static constexpr double Noon = 1767787200;

  RealGame();
  ~RealGame();

  RealServer backend;
  bool withTutorials = false;  // from the next start of the app on

  // Starts the app, or kills it and starts it again so much later. Another device is another
  // player.
  void launch(double secondsLater = 0, const std::string& device = "first");
  // launch(), until start-up is complete.
  void start(double secondsLater = 0, const std::string& device = "first");
  void enter();  // the main screen, without a tap on the welcome screen; starts the app where it
                 // does not run yet
  void pass(double seconds);  // the clock jumps, as for an app that was in the background

  bool launched() const { return _isLaunched; }
  int64_t me() const;
  // Sets columns of one of the player's rows, on the server and in the app.
  void give(std::string_view set, std::string_view key, const Map& columns);

  // Frames until it holds; throws when it does not within so much game time.
  void await(const std::function<bool()>& done, float seconds = 60,
             std::source_location caller = std::source_location::current());
  Node& await(std::string_view path, float seconds = 60);  // until it is shown
  // Taps it once it stands still with nothing over it.
  void touch(std::string_view path, float seconds = 60);
  static bool CanTouch(std::string_view path);  // now

  // Meanwhile reads what is said, takes what is given and declines what is offered.
  void goOnUntil(const std::function<bool()>& done,
                 std::source_location caller = std::source_location::current());
  void goOnUntil(std::string_view path,
                 std::source_location caller = std::source_location::current());
  void goOnFor(float seconds);

 private:
  bool waitFor(const std::function<bool()>& done, float seconds);
  [[noreturn]] void giveUp(const std::string& what);

  bool _isLaunched = false;
  Subscription _stepped;
};
