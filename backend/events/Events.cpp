/*
 * Works out events from the lines of a schedule and the clock, and keeps who takes part in them.
 * Running turns the time into run numbers, Find takes an id apart, and both have runOf fill in the
 * event. Points go through Enter, which finds or makes the entry, and end in save, which writes
 * the row and then informs Standings. Entries are handed out as copies, so a change lasts only
 * once save is called.
 */
#include "backend/events/Events.h"

#include "backend/Commands.h"
#include "backend/events/Standings.h"
#include "base/Json.h"

namespace backend {
namespace {
constexpr int64_t ScheduleLines = 100;  // id of an event = its run x this + its line

std::optional<LiveEvent> runOf(const TableRow& line, int64_t run) {
  auto inTurn = [&](const char* column) {
    Value choices = Json::ReadOrNone(line[column].text());
    // Goes round the list: with 3 choices, run 7 takes index 1. An empty list gives 0.
    return choices.size() ? choices.at(size_t(run) % choices.size()).toLong().value_or(0) : 0;
  };
  const int64_t period = line.whole("period"), start = line.whole("offset") + run * period;
  // Must come before inTurn is called, whose cast of run to size_t needs it not negative.
  if (period <= 0 || run < 0) return {};
  return LiveEvent{.id = run * ScheduleLines + line.whole("id"),
                   .type = line.whole("event"),
                   .subtype = inTurn("subtypes"),
                   .schedule = line.whole("id"),
                   .theme = inTurn("themes"),
                   .start = start,
                   .end = start + period - 1,
                   .joinCutoff = start + period - line.whole("join_cutoff")};
}
}  // namespace

std::vector<LiveEvent> LiveEvent::Running(const Tables& tables, int64_t now) {
  std::vector<LiveEvent> events;
  for (auto [id, line] : tables.rows("event_schedule")) {
    const int64_t period = line.whole("period"), since = now - line.whole("offset");
    if (period > 0 && since >= 0) events.push_back(*runOf(line, since / period));
  }
  return events;
}

std::optional<LiveEvent> LiveEvent::Current(const Tables& tables, int64_t type, int64_t now) {
  for (const LiveEvent& event : Running(tables, now))
    if (event.type == type) return event;
  return {};
}

std::optional<LiveEvent> LiveEvent::Find(const Tables& tables, int64_t id) {
  return runOf(tables.row("event_schedule", id % ScheduleLines), id / ScheduleLines);
}

int64_t LiveEvent::previousId() const { return id - ScheduleLines; }
int64_t LiveEvent::nextId() const { return id + ScheduleLines; }

Map LiveEvent::asDictionary() const {
  constexpr int live = 1;
  return {{"id", id},
          {"type", type},
          {"subtype", subtype},
          {"scheduler_id", schedule},
          {"theme", theme},
          {"phase", live},
          {"start_time", start},
          {"end_time", end},
          {"join_cutoff_time", joinCutoff}};
}

std::optional<EventJoin> EventJoin::Find(World& world, int64_t event, int64_t who) {
  auto found = world.database.run(
      "SELECT score, league, room, settled FROM eventJoins WHERE event = ? AND who = ?",
      {event, who});
  if (found.empty()) return {};
  auto column = [&](size_t i) { return found[0][i].toLong().value_or(0); };
  return EventJoin{event, who, column(0), column(1), column(2), column(3) != 0};
}

EventJoin EventJoin::Enter(World& world, int64_t event, int64_t who) {
  if (auto known = Find(world, event, who)) return *known;
  EventJoin join{event, who};
  join.save(world);
  return join;
}

void EventJoin::AddPoints(World& world, int64_t event, int64_t who, int64_t points) {
  EventJoin join = Enter(world, event, who);
  join.score += points;
  join.save(world);
}

int64_t EventJoin::Entrant(Call& call, const LiveEvent& event) {
  const bool forClubs = call.world.tables.row("events", event.type)["object"].text() == "alliance";
  return forClubs ? call.mine("users").whole("alliance") : call.user;
}

void EventJoin::save(World& world) const {
  // Writes the whole row by position, so the values must keep the order of the table's columns.
  world.database.run("INSERT OR REPLACE INTO eventJoins VALUES (?, ?, ?, ?, ?, ?)",
                     {event, who, score, league, room, int(settled)});
  Standings::Follow(world, event, who);
}

Map EventJoin::asDictionary() const {
  return {{"event_id", event}, {"score", score}, {"league", league}, {"room", room}};
}
}  // namespace backend
