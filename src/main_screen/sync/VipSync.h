#pragma once
#include <memory>
#include <optional>

#include "data/Forward.h"
#include "engine/scene/Component.h"

class Template;

// Has the server raise the player's VIP level when the points reach it, one level at a time, and
// knows the perks.
class VipSync : public Component {
  DESCRIBED(VipSync, Component)
 public:
  // A component of the view that celebrates a level.
  class IVipLevelUpTemplate {
   public:
    virtual ~IVipLevelUpTemplate() = default;
    virtual void make(int levelId, Action callback) = 0;  // calls back when it is over
  };
  using OnVipSyncLevelUp = Event<int /*levelId*/, Action /*callback*/>;

  int points() const;
  int levelId() const;
  Held<TypeRow> level() const;
  int targetLevel() const;  // the highest that the points reach
  bool canLevelUp() const { return levelId() < targetLevel(); }
  bool isActive() const;
  int timeLeft() const;
  // None while it does not work for the player.
  std::optional<double> getPerkImpact(int perkId) const;

  void checkForLevel();
  // A step for the arrival queue: calls back when no level is left to reach.
  void mainQueue(Action callback);

  void start() override;

 private:
  void afterLevelUp(int levelBefore);
  void endThread();
  void endMainQueue();

  int _vipCurrencyId = 0;
  bool _isPartOfMainQueue = false, _listenForVipLevelUp = true;
  std::shared_ptr<Template> _onLevelUpTemplate;
  OnVipSyncLevelUp _onLevelUpAction;

  bool _busy = false;  // from the request to the end of its presentation
  bool _doneMainQueue = false;
  int _threads = 0;  // presentations that run
  Action _mainQueueCallback;
};
