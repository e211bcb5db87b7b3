#pragma once
#include <deque>
#include <functional>
#include <map>
#include <memory>

#include "base/Global.h"
#include "data/Forward.h"
#include "engine/scene/Component.h"

class Template;

// The view that tells of an achievement. It runs the callback once, however it ends.
class IAchevementClaimed {
 public:
  virtual ~IAchevementClaimed() = default;
  virtual void make(int typeId, std::function<void()> afterAnimationCallback) = 0;
};

// Follows the next step of every group of achievements, and all that have no group.
class AchievementClaimer : public Component {
  DESCRIBED(AchievementClaimer, Component)
 public:
  // Claims and toasts; only counts; toasts, and the player claims.
  enum class ClaimMode { Automatic, Manual, Hybrid };
  enum class StartListening { AtStart, Manual, PostMainQueue };

  Event<int> onClaimableCountChange;

  static Held<TypeRow> NextAchievementInGroup(int groupId);  // none when all are claimed
  static bool IsClaimed(int typeId);
  void startListening();

  void start() override;

 private:
  struct AchievementPender {
    Held<OstrandML> ml;
    bool affordable = false;
  };
  struct Claim {
    int typeId;
    std::shared_ptr<Template> toast;
  };

  void scan();
  void onProgress(int typeId);
  void count();
  static void SendNextClaim();

  std::shared_ptr<Template> _onClaimTemplate;
  float _scanFrequency = 5;
  ClaimMode _claimMode = ClaimMode::Automatic;
  StartListening _startListening = StartListening::PostMainQueue;
  std::map<int, AchievementPender> _penders;
  int _readyCount = 0;
  bool _started = false;
  // One at a time, whichever screen asked: the first is with the server, or its toast is showing.
  static inline Global<std::deque<Claim>> _ClaimQueue;
};
