/*
 * Works out the state of the daily bonus from the player's personal row, by comparing its
 * "daily_login_day" with the server's day, and shows the dialog as a step of a queue. It writes
 * nothing to that row itself; the answers change when the row or the day does.
 */
#include "main_screen/sync/DailyLoginBonusSync.h"

#include <algorithm>

#include "base/Log.h"
#include "core/dialogs/MonoModal.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "server/transport/ServerTime.h"

void DailyLoginBonusSync::describe(Class<DailyLoginBonusSync>&) {}

static int daysSinceBonus() {
  return ServerTime::getDay() - Game::Me->personal()->getInt("daily_login_day");
}

bool DailyLoginBonusSync::bonusReady() const { return daysSinceBonus() > 0; }
bool DailyLoginBonusSync::missedYesterday() const { return daysSinceBonus() > 1; }
int DailyLoginBonusSync::streak() const {
  return Game::Me->personal()->getInt("daily_login_streak");
}
int DailyLoginBonusSync::timeToNext() const {
  return bonusReady() ? 0 : ServerTime::TimeToEndOfDay();
}
bool DailyLoginBonusSync::resetOnMiss() const {
  return SettingHelpers::settingInt("daily_login_reset_on_miss") == 1;
}
bool DailyLoginBonusSync::resetOnEnd() const {
  return SettingHelpers::settingInt("daily_login_reset_on_end") == 1;
}

// With 7 as the highest id, a last gift of 3 gives 4, and a last gift of 7 gives 1 or again 7,
// depending on resetOnEnd. A missed day is looked at first and gives 1 where resetOnMiss holds.
// The highest id is taken as at least 1.
int DailyLoginBonusSync::nextBonus() const {
  if (resetOnMiss() && missedYesterday()) return 1;
  const int next = Game::Me->personal()->getInt("daily_login_gift") + 1;
  const int last = std::max(1, int(TypeSelect::Select("daily_login_bonus")->max("id")));
  if (next <= last) return next;
  return resetOnEnd() ? 1 : last;
}

// The dialog is found by its name, so that it may be missing.
void DailyLoginBonusSync::mainQueue(std::function<void()> callback) {
  if (!bonusReady()) return callback();
  const ClassInfo* dialog = Registry::find("ModalDailyLoginBonus");
  const Operation* make = dialog ? dialog->globalOperation("Make") : nullptr;
  const Value made = make ? make->call(nullptr, {}).value_or(Value()) : Value();
  // Each way out calls the callback or hands it to the dialog, so that the queue goes on even
  // without a dialog.
  if (auto* modal = dynamic_cast<MonoModal*>(made.component()))
    return modal->onClose.listen(this, std::move(callback));
  Log::Error("Cannot invoke Modail Daily Login Bonus");
  callback();
}
