#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/Global.h"
#include "data/Forward.h"
#include "engine/scene/Component.h"

class ServerRequest;

// The live events that the server announces, and the player's entries in them. The lists outlive
// the screen; each context with this module builds its events from them, joins those that ask for
// it, and fetches the lists when due.
class EventSync : public Component {
  DESCRIBED(EventSync, Component)
 public:
  enum Type { Puzzle = 1, Tournament = 2, ClubBoard = 3 };  // rows of the design table "events"
  class Event;
  class Join;

  // The first fetch; calls back whatever the reply.
  static void BootStrap(std::function<void()> callback);
  // By the module of the current context; none without one.
  static Held<Event> Current(int typeId);

  Held<Event> findCurrentEvent(int typeId) const;  // the first of that type that runs, or none
  Held<Event> searchForEvent(int typeId) const { return findCurrentEvent(typeId); }
  std::vector<Held<Event>> findCurrentEvents(int typeId) const;
  std::vector<Held<Event>> events() const { return _events; }
  void runAutoJoin() { processServerData(); }
  // At once, or when the lists that are being fetched have come, and with them the prizes of what
  // has ended.
  void whenFetched(std::function<void()> action);

  void create() override;
  void destroyed() override;

 private:
  static void Fetch(std::function<void()> then);
  static void Remember(const Value& join);
  void processServerData();
  void updateWhenOver();
  void updateEvents();
  void gotData();
  bool isOutOfDate() const;
  Held<Event> find(const Value& id) const;

  static inline Global<List> _Events, _Joins;  // as the server sent them
  static inline Global<int64_t> _NextSync{0};
  static inline Global<std::string> _KnownID;  // whose lists they are

  std::vector<Held<Event>> _events;
  bool _fetching = false;
  std::vector<std::function<void()>> _waiting;  // for the lists
};

// One run of a row of "events". Times are the server's.
class EventSync::Event : public Object, public std::enable_shared_from_this<Event> {
 public:
  Event(Value dictionary, Held<TypeRow> type)
      : _dictionary(std::move(dictionary)), _type(std::move(type)) {}

  std::function<void()> onJoined;

  const Map& dictionary() const { return _dictionary.map(); }
  const Held<TypeRow>& type() const { return _type; }
  int id() const { return int(whole("id")); }
  int subType() const { return int(whole("subtype")); }  // of a puzzle: its collection
  int schedulerId() const { return int(whole("scheduler_id")); }
  int theme() const { return int(whole("theme")); }  // a row of "event_themes"
  int phase() const { return int(whole("phase")); }
  int64_t startTime() const { return whole("start_time"); }
  int64_t endTime() const { return whole("end_time"); }

  bool scheduled() const { return phase() == 0; }
  bool testing() const { return phase() == 3; }  // runs for developers alone
  bool running() const;
  int timeLeft() const;
  int endedAgo() const;
  float progress() const;  // runs down from 1 to 0

  bool forceEvent() const;    // for developers, who may join everything
  bool versionCheck() const;  // this client is new enough

  const Held<Join>& join() const { return _join; }
  bool hasJoin() const { return bool(_join); }
  void setJoin(const Value& dictionary);
  void begin();    // joins, when the event wants that and the player may
  void dispose();  // reports no score any more

 private:
  int64_t whole(std::string_view key) const { return _dictionary[key].toLong().value_or(0); }
  bool joinsByItself() const;
  void onJoin(const ServerRequest& request);

  Value _dictionary;
  Held<TypeRow> _type;
  Held<Join> _join;
  bool _joining = false, _disposed = false;
};

// The player's entry in an event. Where the client can tell the score, it lets the server know when
// that changes.
class EventSync::Join : public Object, public std::enable_shared_from_this<Join> {
 public:
  Join(Event& event, Value dictionary) : _event(event), _dictionary(std::move(dictionary)) {}

  int eventId() const { return _dictionary["event_id"].toInt().value_or(0); }
  float score() const { return _dictionary["score"].toFloat().value_or(0); }
  int league() const { return _dictionary["league"].toInt().value_or(0); }
  Held<TypeRow> leagueType() const;
  int room() const { return _dictionary["room"].toInt().value_or(0); }

  void followScore();
  void updateProgress();
  void dispose();

 private:
  void omlProgress();
  void afterUpgradeProgress(const ServerRequest& request);

  Ref<Event> _event;
  Value _dictionary;
  Held<OstrandML> _oml;
  bool _busy = false;
};
