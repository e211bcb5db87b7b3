#include "main_screen/events/EventSync.h"

#include <algorithm>

#include "core/helpers/TextHelpers.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerTime.h"
#include "social/clubs/Alliance.h"

// Seconds.
constexpr int firstRefresh = 30, longestRefresh = 600, scoreReportGap = 30;

void EventSync::describe(Class<EventSync>& c) {
  c.operation("runAutoJoin", &EventSync::runAutoJoin);
}

// --- The lists ---

void EventSync::BootStrap(std::function<void()> callback) {
  Fetch([callback = std::move(callback)] {
    _NextSync = ServerTime::Now() + firstRefresh;
    callback();
  });
}

// An answer that comes when another player has signed in is not for him.
void EventSync::Fetch(std::function<void()> then) {
  _KnownID = Game::Me->id();
  ServerBase::EventSync([asker = *_KnownID, then = std::move(then)](const auto& request) {
    const Map& reply = request->parsed();
    if (asker == *_KnownID) {
      if (reply["events"].isList()) _Events = reply["events"].list();
      if (reply["joins"].isList()) _Joins = reply["joins"].list();
    }
    then();
  });
}

// For the modules of the screens to come.
void EventSync::Remember(const Value& join) {
  std::erase_if(*_Joins, [&](const Value& known) { return known["event_id"] == join["event_id"]; });
  _Joins->push_back(join);
}

void EventSync::create() {
  if (!Game::Me) return;
  every(1, [this] { updateWhenOver(); });
  const bool anotherPlayer = *_KnownID != Game::Me->id();
  if (anotherPlayer) _Events = _Joins = List();
  processServerData();
  if (anotherPlayer || ServerTime::Now() >= _NextSync) updateEvents();
}

void EventSync::destroyed() {
  for (const auto& event : _events) event->dispose();
}

// The lists reach into tomorrow. After a longer sleep of the app nothing of today is in them.
void EventSync::updateWhenOver() {
  if (!_fetching && ServerTime::Now() >= _NextSync && isOutOfDate()) updateEvents();
}

// None is known, since the first fetch was refused; or one has ended, and none of its type has
// taken its place.
bool EventSync::isOutOfDate() const {
  auto isGone = [this](const auto& event) {
    return event->endedAgo() > 0 && !findCurrentEvent(event->type()->id());
  };
  return _events.empty() || std::ranges::any_of(_events, isGone);
}

void EventSync::updateEvents() {
  _fetching = true;
  Fetch(later(this, [this] { gotData(); }));
}

void EventSync::whenFetched(std::function<void()> action) {
  if (_fetching)
    _waiting.push_back(std::move(action));
  else
    action();
}

// The next fetch comes when an event ends, at the latest.
void EventSync::gotData() {
  _fetching = false;
  processServerData();
  int wait = isOutOfDate() ? firstRefresh : longestRefresh;
  for (const auto& event : _events)
    if (event->running()) wait = std::min(wait, event->timeLeft());
  _NextSync = ServerTime::Now() + wait;
  for (const auto& action : std::exchange(_waiting, {})) action();
}

// Makes objects of what is new in the lists, and joins what asks for it.
void EventSync::processServerData() {
  for (const Value& dictionary : *_Events) {
    auto type = TypeSelect::Select("events", dictionary["type"]);
    if (type && !find(dictionary["id"]))
      _events.push_back(std::make_shared<Event>(dictionary, type));
  }
  for (const Value& join : *_Joins)
    if (auto event = find(join["event_id"]); event && !event->hasJoin()) event->setJoin(join);
  for (const auto& event : _events) event->begin();
}

Held<EventSync::Event> EventSync::find(const Value& id) const {
  for (const auto& event : _events)
    if (event->id() == id.toInt()) return event;
  return nullptr;
}

Held<EventSync::Event> EventSync::Current(int typeId) {
  auto module = Context::Get<EventSync>();
  return module ? module->findCurrentEvent(typeId) : nullptr;
}

Held<EventSync::Event> EventSync::findCurrentEvent(int typeId) const {
  auto running = findCurrentEvents(typeId);
  return running.empty() ? nullptr : running.front();
}

std::vector<Held<EventSync::Event>> EventSync::findCurrentEvents(int typeId) const {
  std::vector<Held<Event>> running;
  for (const auto& event : _events)
    if (event->type()->id() == typeId && event->running()) running.push_back(event);
  return running;
}

// --- One event ---

bool EventSync::Event::running() const {
  const int64_t now = ServerTime::Now();
  return (testing() && forceEvent()) || (phase() == 1 && startTime() <= now && now <= endTime());
}

int EventSync::Event::timeLeft() const {
  return int(std::max<int64_t>(0, endTime() - ServerTime::Now()));
}
int EventSync::Event::endedAgo() const {
  return int(std::max<int64_t>(0, ServerTime::Now() - endTime()));
}
float EventSync::Event::progress() const {
  return float(timeLeft()) / float(endTime() - startTime());
}

bool EventSync::Event::forceEvent() const { return Game::Me->valInt("dev") > 0; }

bool EventSync::Event::versionCheck() const {
  const std::string version = _type->getString("min_version");
  return version.empty() || TextHelpers::IsAtLeastVersion(version);
}

// Clubs enter as clubs, players as themselves.
bool EventSync::Event::joinsByItself() const {
  Held<OstrandObject> entrant = Game::Me.get();
  if (_type->getString("object") == "alliance") entrant = Game::Me->alliance();
  if (!entrant) return false;
  if (forceEvent()) return true;
  const int64_t now = ServerTime::Now();
  return versionCheck() && _type->getString("join_method") == "Auto" && startTime() <= now &&
         now < whole("join_cutoff_time") && _type->getOML("join_req", 1, entrant)->canAfford();
}

void EventSync::Event::begin() {
  if (_joining || _join || !joinsByItself()) return;
  _joining = true;
  ServerBase::EventJoin(id(), always(this, [this](const auto& request) { onJoin(*request); }));
}

// A refused one is tried again on the next screen.
void EventSync::Event::onJoin(const ServerRequest& request) {
  _joining = false;
  const Value& join = request.field("join");
  if (request.code() != 1 || textForm(request.field("joined")) != "1" || !join.isMap()) return;
  Remember(join);
  setJoin(join);
  if (onJoined) onJoined();
}

void EventSync::Event::setJoin(const Value& dictionary) {
  _join = std::make_shared<Join>(*this, dictionary);
  if (!_disposed && running() && _type->getString("scoring_method") == "OML") _join->followScore();
}

void EventSync::Event::dispose() {
  _disposed = true;
  if (_join) _join->dispose();
}

// --- The entry in it ---

Held<TypeRow> EventSync::Join::leagueType() const {
  return TypeSelect::Select("event_leagues", league());
}

void EventSync::Join::followScore() {
  _oml = _event->type()->getOML("scoring");
  _oml->activateEvents(scoreReportGap);
  _oml->onProgress.listen(this, [this](OstrandML&) { omlProgress(); });
  omlProgress();
}

// Only the server writes the score: it is told that there is a new one.
void EventSync::Join::omlProgress() {
  if (!_event || !_event->running()) return dispose();
  if (!_busy && _oml->progress() != double(score())) updateProgress();
}

void EventSync::Join::updateProgress() {
  _busy = true;
  ServerBase::EventScoreUpdate(
      eventId(), always(this, [this](const auto& request) { afterUpgradeProgress(*request); }));
}

void EventSync::Join::afterUpgradeProgress(const ServerRequest& request) {
  _busy = false;
  if (!request.field("join").isMap()) return;
  _dictionary = request.field("join");
  Remember(_dictionary);
}

// The expression stays: this may run inside its event.
void EventSync::Join::dispose() {
  if (_oml) _oml->dispose();
}
