/*
 * Sends the server an alarm for each active row of "content_alarms" whose goal in "ml" the player
 * can afford, once when the component starts.
 */
#include "main_screen/sync/ContentAlarms.h"

#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerTime.h"

void ContentAlarms::describe(Class<ContentAlarms>&) {}

void ContentAlarms::start() {
  constexpr int hour = 3600;
  auto personal = Game::Me->getRowSet("personal").get();
  // An alarm noted at 10000 still holds back a new one at 13600, and no longer at 13601.
  if (!personal || Game::Me->valInt("dev") == 1 ||
      personal->getLong("last_content_alarm") >= ServerTime::Now() - hour)
    return;
  for (TypeRow& alarm : TypeSelect::Select("content_alarms"))
    if (alarm.getInt("active") && alarm.getOML("ml")->canAfford())
      ServerBase::ContentAlarm(alarm.id());
}
