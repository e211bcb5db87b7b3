#pragma once
#include <functional>
#include <string>

#include "base/Global.h"
#include "core/machines/MonoStateMachine.h"

// The first screen: the ways into the game. Loads the word lists, and lets nobody in who has not
// accepted the terms.
class SharedWelcome : public MonoStateMachine {
  DESCRIBED(SharedWelcome, MonoStateMachine)
 public:
  // How the player can go on; each has buttons of its own.
  class StateKongregate;
  class StateFacebookConnected;
  class StateFacebookNotConnected;
  class StateIdle;  // no buttons, while the terms are shown

  void tapPlay();
  void tapGuest();
  void tapFacebook();
  void tapApple();
  void tapLikeUs();
  void toContext();          // on to the main screen, or back into a match that still runs
  bool tosAccepted() const;  // in their present version

  void create() override;
  void start() override;
  void destroyed() override;

  // Runs what loads the word lists. A page, where they come last, does so once they are there.
  using Action = std::function<void()>;
  static inline Global<std::function<void(Action)>> WithWords{[](const Action& load) { load(); }};

 private:
  static bool hasAccount();
  static void OnRunParameters(const Map& parameters);
  void firstRun();
  void enterFirstState();
  void offerNotifications();
  void checkTOS(std::function<void()> next);
  void askForTerms(std::function<void()> next);

  static inline Global<bool> _FirstRun{true};

  Ref<Node> _devMode, _facebookLikeUs, _facebookButton, _iosButton, _guestButton;
  std::string _dictionarySowpods, _dictionaryAI, _blackList;  // paths of the word lists
  bool _iosLock = false, _facebooking = false;
};
