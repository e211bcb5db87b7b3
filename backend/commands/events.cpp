// Which live events run, and taking part in them.
#include "backend/events/Events.h"
#include "backend/Commands.h"
#include "backend/events/Tournament.h"
#include "backend/store/Ledger.h"

namespace backend {
namespace {
// Each with the one that follows it, so that a screen that stays open knows what comes next.
int eventSync(Call& call) {
  Tournament::Settle(call);
  List events, joins;
  for (const LiveEvent& event : LiveEvent::Running(call.world.tables, call.now)) {
    events.push_back(event.asDictionary());
    events.push_back(LiveEvent::Find(call.world.tables, event.nextId())->asDictionary());
    if (auto join = EventJoin::Find(call.world, event.id, EventJoin::Entrant(call, event)))
      joins.push_back(join->asDictionary());
  }
  call.reply.set("events", std::move(events));
  call.reply.set("joins", std::move(joins));
  return Done;
}

std::optional<LiveEvent> namedRunningEvent(Call& call) {
  auto event = LiveEvent::Find(call.world.tables, call.whole("eventId"));
  return event && event->runsAt(call.now) ? event : std::nullopt;
}

Ledger entrantsLedger(Call& call, const TableRow& eventType, int64_t entrant) {
  return Ledger(call, {eventType["object"].text() == "alliance" ? "alliance" : "user", entrant});
}

int joinEvent(Call& call) {
  auto event = namedRunningEvent(call);
  const int64_t entrant = event ? EventJoin::Entrant(call, *event) : 0;
  if (!entrant) return Refused;
  const TableRow type = call.world.tables.row("events", event->type);
  const bool open =
      call.now < event->joinCutoff && entrantsLedger(call, type, entrant).meets(type["join_req"]);
  if (!open && call.mine("users").whole("dev") <= 0 &&
      !EventJoin::Find(call.world, event->id, entrant))
    return Refused;
  call.reply.set("joined", "1");
  call.reply.set("join", EventJoin::Enter(call.world, event->id, entrant).asDictionary());
  return Done;
}

// The client only says that it is time to look: the score is read from the rows here.
int updateEventScore(Call& call) {
  auto event = namedRunningEvent(call);
  if (!event) return Refused;
  auto join = EventJoin::Find(call.world, event->id, EventJoin::Entrant(call, *event));
  if (!join) return Refused;
  if (const TableRow type = call.world.tables.row("events", event->type);
      type["scoring_method"].text() == "OML") {
    join->score = int64_t(entrantsLedger(call, type, join->who).progress(type["scoring"]));
    join->save(call.world);
  }
  call.reply.set("join", join->asDictionary());
  return Done;
}

const Commands liveEvents{
    {"EventSync", {}, eventSync},
    {"EventJoin", {whole("eventId", 0)}, joinEvent},
    {"EventScoreUpdate", {whole("eventId", 0)}, updateEventScore},
};
}  // namespace
}  // namespace backend
