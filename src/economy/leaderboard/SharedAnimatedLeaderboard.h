#pragma once
#include <functional>
#include <string>

#include "core/machines/Hook.h"
#include "economy/leaderboard/Climb.h"
#include "engine/scene/Node.h"

class ChickletAnimatedLeaderboard;
class MonoTray;

// Shows the player's climb in the standings: the board slides in, the player's row is lifted,
// carried to its new place and set down, and the board slides out.
class SharedAnimatedLeaderboard : public Component {
  DESCRIBED(SharedAnimatedLeaderboard, Component)
 public:
  // Asks the server where the points, which it has counted already, have taken the player. Whatever
  // it answers, a board is made and handed to `callback`; `afterLeaderboardCallback` runs when its
  // rows exist. Either may be none. Nothing happens when the player has gone to another screen
  // meanwhile.
  static void MakeForCurrentEvent(int eventTypeId, float pointsEarned,
                                  std::function<void(SharedAnimatedLeaderboard&)> callback,
                                  Action afterLeaderboardCallback = {});
  // Without scores there is nothing to show: the board goes as soon as hookBeforeSlideIn lets it.
  static Ref<SharedAnimatedLeaderboard> Make(const List& scores, float myPreviousScore,
                                             float myNewScore, const std::string& myUserId,
                                             const std::string& myName, Action afterPopulates);

  Action callback;  // when the board has gone
  Hook hookBeforeSlideIn, hookBeforeScrollToOldScore, hookBeforeLift, hookBeforeScrollToNewScore,
      hookBeforeLower, hookBeforeSlideOut;
  Ref<ChickletAnimatedLeaderboard> myChicklet() const { return _myChicklet; }

  void start() override;
  void destroyed() override;

 private:
  using Phase = void (SharedAnimatedLeaderboard::*)();
  Action afterHook(Hook& hook, Phase phase);
  void populated();
  void slideIn();
  void scrollToOldScore();
  void lift();
  void scrollToNewScore();
  void lower();
  void putBack();
  void slideOut();
  void done();

  Ref<MonoTray> _grid;
  Ref<Node> _container;
  Climb _climb;
  float _myNewScore = 0;
  Ref<ChickletAnimatedLeaderboard> _myChicklet;
  Ref<Node> _myNewChicklet;  // unseen, where the row will go; none when it stays in its place
  Ref<Node> _dummy;          // unseen, where it was
  Action _afterPopulateCallback;
};
