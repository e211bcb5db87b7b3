#pragma once
#include <string>

#include "base/Value.h"
#include "data/Forward.h"

// Standard events for the statistics about players. Nothing is ever answered.
class AnalyticsWrapper {
 public:
  enum class StoreType { Soft, Premium };  // paid with what is earned in the game, or with money
  using AcquisitionType = StoreType;
  enum class Network { None };  // of the advertisement
  using Text = const std::string&;
  using Data = const Map&;

  static void AchievementUnlocked(Text achievementId, Data eventData = {});
  static void AchievementStep(int stepIndex, Text achievementId, Data eventData = {});

  static void AdOffer(bool rewarded, Network network, Text placementId, Data eventData = {});
  static void AdSkip(bool rewarded, Network network, Text placementId, Data eventData = {});
  static void AdComplete(bool rewarded, Network network, Text placementId, Data eventData = {});
  static void PostAdAction(bool rewarded, Network network, Text placementId, Data eventData = {});

  static void FirstInteraction(Text actionId = "", Data eventData = {});
  static void TutorialStart(Text tutorialId, Data eventData = {});
  static void TutorialStep(int stepIndex, Text tutorialId, Data eventData = {});
  static void TutorialSkip(Text tutorialId, Data eventData = {});
  static void TutorialComplete(Text tutorialId, Data eventData = {});

  // A level is a name or a number.
  static void LevelStart(const Value& level, Data eventData = {});
  static void LevelFail(const Value& level, Data eventData = {});
  static void LevelQuit(const Value& level, Data eventData = {});
  static void LevelSkip(const Value& level, Data eventData = {});
  static void LevelComplete(const Value& level, Data eventData = {});
  static void LevelUp(int level, Data eventData = {});
  static void GameStart(Data eventData = {});
  static void GameOver(Text levelName = "", Data eventData = {});

  static void StoreOpened(StoreType storeType, Text source, Text target);
  static void StoreItemClick(StoreType storeType, Text itemId, Data eventData = {});
  static void ItemAcquired(AcquisitionType type, Text transactionContext, float amount, Text itemId,
                           Data eventData = {}, Text transactionId = "");
  // One ItemAcquired for each item of a reward; those carry no event data.
  static void ItemsAcquired(AcquisitionType type, Text transactionContext,
                            const Held<OstrandML>& items, Data eventData = {});
  static void ItemsAcquired(AcquisitionType type, Text transactionContext, Text items,
                            Data eventData = {});
  static void ItemSpent(AcquisitionType type, Text transactionContext, float amount, Text itemId,
                        Data eventData = {});

  static void ScreenVisit(Text screenName, Data eventData = {});
  static void PushNotificationEnable();
  static void PushNotificationClick(Text messageId, Data eventData = {});
  static void ChatMessageSent(Data eventData = {});
  static void Custom(Text name, Data eventData = {});

  // Not implemented: they throw.
  [[noreturn]] static void IAPTransaction();
  [[noreturn]] static void CutSceneStart();
  [[noreturn]] static void CutSceneSkip();
  [[noreturn]] static void UserSignup();
  [[noreturn]] static void SocialShare();
  [[noreturn]] static void SocialShareAccept();
};
