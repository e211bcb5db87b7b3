#pragma once
#include "economy/ads/AdPlayer.h"

// Keeps one advertisement of a kind loaded, shows it, and makes one result of what the service
// reports about it.
class AdDriver : public StateMachine {
 public:
  class StateNotAvailable;
  class StateAvailable;
  class StatePlaying;

  Event<> onVideoLoaded;  // one can be shown now, after a time in which none could

  explicit AdDriver(AdPlayer::AdType adType);
  bool isAvailable();
  void play(AdPlayer::Callback callback);
  void detectState();
  void tryLoad();
  void loadRewardedVideo();

 private:
  bool loaded() const;

  AdPlayer::AdType _adType;
  std::string _unit;
  int _retryDelay = 5;
};
