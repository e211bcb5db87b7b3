#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <set>
#include <string>

#include "base/Global.h"
#include "core/machines/Hook.h"
#include "engine/scene/Component.h"

class MonoModal;

// What happens whenever the player arrives on the main screen: steps that may each open a dialog,
// one after the other.
class MainQueue : public Component {
  DESCRIBED(MainQueue, Component)
 public:
  enum class Step {
    MobileBonus,
    BonusCodeClaim,
    DailyLoginBonus,
    FacebookGits,
    Telegrams,
    Ratings,
    PuzzlePieceSwap,
    Observers,
    Interstitial,
    ScrapPuzzlePieces,
    DailySale,
    Freebies,
    PreviousResults,
    Tutorial,
    RestoreSalePackage,
    RunningMatch
  };
  // A step calls it once when it is over; never, to end the queue there.
  using Next = std::function<void()>;

  static inline Global<bool> ShowDailySale{true};

  Event<> onQueueStart;
  Event<Step> onQueueAfterStep;
  Event<> onQueueComplete;

  bool completed() const { return _completed; }
  // At once when the queue of the current context has completed or there is none; else when it
  // completes.
  static void WhenComplete(Object* owner, std::function<void()> action);
  // Opens something at once, but over a match only when the player is back and has seen all that
  // waited for him. Several then come one after the other.
  static void Reveal(std::function<void()> show);
  static bool OnboardingIsDue();
  Hook& getHook(Step step) { return _hooks[step]; }  // halting it skips the step

  void mobileBonus(Next next);  // not among the queued steps

  void start() override;
  void frame() override;  // shows what has been held back

 private:
  struct StepDefinition {
    Step step;
    void (MainQueue::*action)(Next);
  };

  void doNext();
  void afterStep();
  void complete();
  void afterClosing(Ref<MonoModal> dialog, Next next);  // at once without a dialog

  void tutorial(Next next);
  void runningMatch(Next next);
  void bonusCodeClaim(Next next);
  void ratings(Next next);
  void scrapPuzzlePieces(Next next);
  void restoreSalePackage(Next next);
  void recoverSale(Next next);
  void dailySale(Next next);
  void freebies(Next next);
  void previousResults(Next next);
  void showResults(Next next);
  void facebookGifts(Next next);
  void observers(Next next);

  // They wait for the end of a queue. One that is broken off leaves them to the next arrival.
  static inline Global<std::deque<std::function<void()>>> _Reveals;
  static inline Global<bool> _LaunchCodes{false};  // they have been looked at
  static inline Global<int64_t> _LastFacebookGiftCheck{0};

  std::deque<StepDefinition> _queue;
  StepDefinition _next{};
  bool _completed = false;
  std::map<Step, Hook> _hooks;
  std::set<std::string> _shownResults;  // keys of their messages
};
