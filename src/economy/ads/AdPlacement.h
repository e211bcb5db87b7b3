#pragma once
#include "economy/ads/AdPlayer.h"
#include "server/transport/ServerRequest.h"

// One place in the game where an advertisement is offered, with the rules of its row in
// "ad_placements". The server grants its payout.
class AdPlacement : public StateMachine {
 public:
  class StateIdle;
  class StateVideoReady;
  class StatePlaying;

  // It can be offered now: an advertisement was loaded, or its rest is over.
  Event<> onAdAvailable;
  Event<> onUpdateAvailable;  // the answer of isAvailable() has changed

  AdPlacement(Held<TypeRow> type, AdDriver& driver);

  bool isAvailable();
  // Watched is reported once the server has accepted the view; afterReward then gets its reply,
  // also a refusal.
  void play(AdPlayer::Callback callback, ServerRequest::Callback afterReward = {},
            Map watchData = {});

  const Held<TypeRow>& type() const { return _type; }
  AdDriver& getDriver() const { return *_driver; }
  int64_t lastPlay() const;
  int usedToday() const;

 private:
  bool rulesAllow() const;
  Held<OstrandRow> row() const;  // the player's; none before the first view
  void log(const std::string& step, Map data = {}) const;

  Held<TypeRow> _type;
  Ref<AdDriver> _driver;
  int64_t _acceptedAt = 0;  // the row tells it too, but may be held back
  bool _available = false;
};
