#pragma once
#include "core/dialogs/MonoModal.h"

class Group;

// What the player can opt out of. Each row is a state machine of its own.
class ModalPrivacySettings : public MonoModal {
  DESCRIBED(ModalPrivacySettings, MonoModal)
 public:
  class StateLoading : public MonoState {};
  class StateOptOut : public MonoState {};
  class StateOptedOut : public MonoState {};

  static Ref<ModalPrivacySettings> Make();
  void make();

  void tapOutEngineAnalytics();
  void tapOutPush();
  void tapTargetedAds();
  void tapTOS();
  void tapPP();
  void tapOutTarnwell();  // of the terms altogether

 private:
  static void showRow(MonoStateMachine& row, bool optedOut);
  void showPush();
  void afterOutTarnwell();

  Ref<Group> _canvasGroup;
  Ref<Node> _pushTitle, _targetedAdsTitle, _targetedAdsArea;
  Ref<MonoStateMachine> _analyticsStateMachine, _notifOptOutMachine, _targetedAdsStateMachine;
};
