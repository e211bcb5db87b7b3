/*
 * Picks one of three states for a promotion of mobile play when the component is created, and
 * shows the prize only in the state where the bonus can still be earned.
 */
#include "social/network/MobilePromo.h"

#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/MLDisplay.h"
#include "data/expressions/OstrandML.h"
#include "engine/names/Class.h"
#include "server/sign_in/PublishingEngine.h"
#include "server/start/Config.h"

void MobilePromo::describe(Class<MobilePromo>& c) {
  using T = MobilePromo;
  c.field("_prize", &T::_prize).operation("tapPlayOnIOS", &T::tapPlayOnIOS);
  c.operation("tapPlayOnAndroid", &T::tapPlayOnAndroid)
      .states<StateNone, StateNotClaimed, StateClaimed>();
}

void MobilePromo::create() {
  using Distribution = PublishingEngine::DistributionPlatform;
  MonoStateMachine::create();
  const Distribution here = Config::DistributionPlatform();
  const bool promotes = here == Distribution::FacebookCanvas || here == Distribution::Dev;
  const auto bonus = SettingHelpers::settingOML("mobile_install_bonus");
  // This test comes first because the next one dereferences Game::Me. A missing bonus counts as
  // claimed, so the last branch has a bonus to show.
  if (!Game::Me || !promotes) {
    toState<StateNone>();
  } else if (!bonus || Game::Me->personal()->getInt("mobile_reward") > 0) {
    toState<StateClaimed>();
  } else {
    toState<StateNotClaimed>();
    _prize->show(bonus);
  }
}
