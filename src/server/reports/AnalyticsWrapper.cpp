#include "server/reports/AnalyticsWrapper.h"

#include <stdexcept>

#include "data/expressions/OstrandML.h"
#include "services/Analytics.h"
#include "services/Services.h"

using Text = AnalyticsWrapper::Text;
using Data = AnalyticsWrapper::Data;

// The event's own parameters, then what the caller adds; texts that are not given are left out.
static void send(Text name, Map parameters, Data eventData = {}) {
  Map all;
  for (auto [key, value] : parameters)
    if (!value.isText() || !value.text().empty()) all.set(key, value);
  for (auto [key, value] : eventData) all.set(key, value);
  Services::Get<Analytics>().event(name, all);
}

static const char* nameOf(AnalyticsWrapper::StoreType type) {
  return type == AnalyticsWrapper::StoreType::Soft ? "soft" : "premium";
}

void AnalyticsWrapper::AchievementUnlocked(Text achievementId, Data eventData) {
  send("achievement_unlocked", {{"achievement_id", achievementId}}, eventData);
}
void AnalyticsWrapper::AchievementStep(int stepIndex, Text achievementId, Data eventData) {
  send("achievement_step", {{"step_index", stepIndex}, {"achievement_id", achievementId}},
       eventData);
}

static void sendAd(Text name, bool rewarded, Text placementId, Data eventData) {
  send(name, {{"rewarded", rewarded}, {"placement_id", placementId}}, eventData);
}
void AnalyticsWrapper::AdOffer(bool rewarded, Network, Text placementId, Data eventData) {
  sendAd("ad_offer", rewarded, placementId, eventData);
}
void AnalyticsWrapper::AdSkip(bool rewarded, Network, Text placementId, Data eventData) {
  sendAd("ad_skip", rewarded, placementId, eventData);
}
void AnalyticsWrapper::AdComplete(bool rewarded, Network, Text placementId, Data eventData) {
  sendAd("ad_complete", rewarded, placementId, eventData);
}
void AnalyticsWrapper::PostAdAction(bool rewarded, Network, Text placementId, Data eventData) {
  sendAd("post_ad_action", rewarded, placementId, eventData);
}

void AnalyticsWrapper::FirstInteraction(Text actionId, Data eventData) {
  send("first_interaction", {{"action_id", actionId}}, eventData);
}
void AnalyticsWrapper::TutorialStart(Text tutorialId, Data eventData) {
  send("tutorial_start", {{"tutorial_id", tutorialId}}, eventData);
}
void AnalyticsWrapper::TutorialStep(int stepIndex, Text tutorialId, Data eventData) {
  send("tutorial_step", {{"step_index", stepIndex}, {"tutorial_id", tutorialId}}, eventData);
}
void AnalyticsWrapper::TutorialSkip(Text tutorialId, Data eventData) {
  send("tutorial_skip", {{"tutorial_id", tutorialId}}, eventData);
}
void AnalyticsWrapper::TutorialComplete(Text tutorialId, Data eventData) {
  send("tutorial_complete", {{"tutorial_id", tutorialId}}, eventData);
}

static void sendLevel(Text name, const Value& level, Data eventData) {
  send(name, {{level.isNumber() ? "level_index" : "level_name", level}}, eventData);
}
void AnalyticsWrapper::LevelStart(const Value& level, Data eventData) {
  sendLevel("level_start", level, eventData);
}
void AnalyticsWrapper::LevelFail(const Value& level, Data eventData) {
  sendLevel("level_fail", level, eventData);
}
void AnalyticsWrapper::LevelQuit(const Value& level, Data eventData) {
  sendLevel("level_quit", level, eventData);
}
void AnalyticsWrapper::LevelSkip(const Value& level, Data eventData) {
  sendLevel("level_skip", level, eventData);
}
void AnalyticsWrapper::LevelComplete(const Value& level, Data eventData) {
  sendLevel("level_complete", level, eventData);
}
void AnalyticsWrapper::LevelUp(int level, Data eventData) {
  sendLevel("level_up", level, eventData);
}
void AnalyticsWrapper::GameStart(Data eventData) { send("game_start", {}, eventData); }
void AnalyticsWrapper::GameOver(Text levelName, Data eventData) {
  sendLevel("game_over", levelName, eventData);
}

void AnalyticsWrapper::StoreOpened(StoreType storeType, Text source, Text target) {
  send("store_opened", {{"type", nameOf(storeType)}}, {{"source", source}, {"target", target}});
}
void AnalyticsWrapper::StoreItemClick(StoreType storeType, Text itemId, Data eventData) {
  send("store_item_click", {{"type", nameOf(storeType)}, {"item_id", itemId}}, eventData);
}

static void sendItem(Text name, AnalyticsWrapper::AcquisitionType type, Text transactionContext,
                     float amount, Text itemId, Text transactionId, Data eventData) {
  send(name,
       {{"currency_type", nameOf(type)},
        {"transaction_context", transactionContext},
        {"amount", amount},
        {"item_id", itemId},
        {"transaction_id", transactionId}},
       eventData);
}
void AnalyticsWrapper::ItemAcquired(AcquisitionType type, Text transactionContext, float amount,
                                    Text itemId, Data eventData, Text transactionId) {
  sendItem("item_acquired", type, transactionContext, amount, itemId, transactionId, eventData);
}
void AnalyticsWrapper::ItemSpent(AcquisitionType type, Text transactionContext, float amount,
                                 Text itemId, Data eventData) {
  sendItem("item_spent", type, transactionContext, amount, itemId, "", eventData);
}

void AnalyticsWrapper::ItemsAcquired(AcquisitionType type, Text transactionContext,
                                     const Held<OstrandML>& items, Data) {
  for (const Held<OstrandML>& token : items->tokens())
    if (auto leaf = dynamic_cast<const OstrandMLLeaf*>(token.get()))
      ItemAcquired(type, transactionContext, float(leaf->target()),
                   textForm(leaf->data()["rowKey"]));
}
void AnalyticsWrapper::ItemsAcquired(AcquisitionType type, Text transactionContext, Text items,
                                     Data) {
  ItemsAcquired(type, transactionContext, OstrandML::Make(items));
}

void AnalyticsWrapper::ScreenVisit(Text screenName, Data eventData) {
  send("screen_visit", {{"screen_name", screenName}}, eventData);
}
void AnalyticsWrapper::PushNotificationEnable() { send("push_notification_enable", {}); }
void AnalyticsWrapper::PushNotificationClick(Text messageId, Data eventData) {
  send("push_notification_click", {{"message_id", messageId}}, eventData);
}
void AnalyticsWrapper::ChatMessageSent(Data eventData) { send("chat_message_sent", {}, eventData); }
void AnalyticsWrapper::Custom(Text name, Data eventData) { send(name, {}, eventData); }

void AnalyticsWrapper::IAPTransaction() { throw std::runtime_error(""); }
void AnalyticsWrapper::CutSceneStart() {
  throw std::runtime_error("Cutscene Analytics not implemented");
}
void AnalyticsWrapper::CutSceneSkip() {
  throw std::runtime_error("Cutscene Analytics not implemented");
}
void AnalyticsWrapper::UserSignup() {
  throw std::runtime_error("User signup analytics not implemented");
}
void AnalyticsWrapper::SocialShare() {
  throw std::runtime_error("Social share analytics not implemented");
}
void AnalyticsWrapper::SocialShareAccept() {
  throw std::runtime_error("Social share accept analytics not implemented");
}
