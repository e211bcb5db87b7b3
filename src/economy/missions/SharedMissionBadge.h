#pragma once
#include "core/machines/MonoStateMachine.h"

class Image;
class MonoTray;
class Text;

// The day's missions on the main screen: a dot for each, and one of them with its progress and its
// reward.
class SharedMissionBadge : public MonoStateMachine {
  DESCRIBED(SharedMissionBadge, MonoStateMachine)
 public:
  struct StateInProgress;
  struct StateReady : MonoState {};
  struct StateClaiming : MonoState {};
  struct StateDone : MonoState {};
  struct StateAllDone : MonoState {};

  static Ref<SharedMissionBadge> Make();
  void detectState();
  void viewMission(const Held<OstrandRow>& mission);
  void tapClaimGift();
  void watchedAd();

  void start() override;

 private:
  void showCurrentMission();
  void showProgress(const OstrandML& goal, bool done);
  void showReward();

  Ref<Node> _mission, _packIcon;  // the first holds all that is hidden when nothing is left to do
  Ref<Image> _genericIcon, _progress;
  Ref<MonoTray> _dots;
  Ref<Text> _missionText, _progressText;
  Held<OstrandRow> _currentMission;
};
