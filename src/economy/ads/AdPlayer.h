#pragma once
#include <map>

#include "base/Global.h"
#include "core/machines/StateMachine.h"
#include "data/Forward.h"

class AdDriver;
class AdPlacement;

// Sets up advertisements once per run, and hands out the places where they are offered.
class AdPlayer : public StateMachine {
 public:
  enum class ViewResult { Watched, Skipped, Failed };
  enum class AdType { Rewarded, Interstitial };
  using Callback = std::function<void(ViewResult)>;
  class StateLoading;
  class StateLoaded;
  class StateNotSupported;

  static inline Global<Event<>> OnLoaded;        // once, when there are placements
  static inline Global<Event<>> onAfterAdWatch;  // the server has accepted a view

  static void Initialize();
  static bool IsReady();
  static void WhenReady(Object* owner, Action action);  // now, or with OnLoaded; maybe never
  // None is reported as an error: ask IsReady() first.
  static Ref<AdPlacement> GetPlacement(int typeId);
  static void SetTargetedAdsConsent(bool consentGiven);
  static bool CanWatchInterstitial(int id);

  static bool InBrowser();
  static bool UsesService();  // else a desktop only pretends, and a browser has none
  static int ViewsToday(const OstrandRow& placement);
  static bool reachedDailyLimit();
  static void RewardedAdWatched();
  static void AfterRewardComplete() { onAfterAdWatch(); }
  static int WatchedRewardedVideos() { return _WatchedRewardedVideos; }
  static int64_t LastRewardedPlay() { return _LastRewardedPlay; }
  static Held<OstrandML> AdsReq();  // what every placement requires

 private:
  void makePlacements();

  static inline Global<std::shared_ptr<AdPlayer>> _Singleton;
  static inline Global<int> _WatchedRewardedVideos{0};
  static inline Global<int64_t> _LastRewardedPlay{0};
  static inline Global<bool> _Ready{false};

  std::map<AdType, std::shared_ptr<AdDriver>> _drivers;
  std::map<int, std::shared_ptr<AdPlacement>> _placements;
};
