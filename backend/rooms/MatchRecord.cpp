#include "backend/rooms/MatchRecord.h"

#include <algorithm>
#include <cstdlib>

namespace backend {
namespace {
// An event's data is a map, which travels as [key, value, key, value]. The place of what it says, or the end.
size_t placeOfContent(const List& entries) {
  constexpr int content = 2;
  for (size_t i = 0; i + 1 < entries.size(); i += 2)
    if (entries[i].toLong() == content) return i + 1;
  return entries.size();
}

// Where an event names the time from which the next turn is measured.
size_t placeOfTime(int code) { return code == MatchRecord::StartGame ? 0 : 3; }
bool startsClock(int code) {
  return code == MatchRecord::StartGame || code == MatchRecord::EndTurn || code == MatchRecord::ForceEndTurn;
}
}  // namespace

const Value& MatchRecord::Content(const Value& data) { return data["map"].at(placeOfContent(data["map"].list())); }

bool MatchRecord::OnlyShows(int code) {
  constexpr Event shows[] = {Shuffle, TileToCell, TileToSlot, HintOpened, HintClosed, Emote};
  return std::ranges::count(shows, code);
}

void MatchRecord::CorrectTime(int code, Value& data, int64_t now) {
  constexpr int usual = 5, longest = 3600;  // seconds; what is later still is no time, and the devices drop the event
  const auto told = Content(data).at(placeOfTime(code)).toLong();
  const int32_t late = told ? int32_t(now - *told) : 0;
  if (!startsClock(code) || std::abs(late) <= usual || std::abs(late) > longest) return;
  List& entries = data.editMap().edit("map").editList();
  entries[placeOfContent(entries)].editList()[placeOfTime(code)] = int32_t(now);
}

MatchRecord::MatchRecord(const Value& saved)
    : _begun(saved["begun"].toLong().value_or(0)),
      _turnEnded(saved["turnEnded"].toLong().value_or(0)),
      _turnsEnded(saved["turnsEnded"].toInt().value_or(0)),
      _gaveUp(saved["gaveUp"].toInt().value_or(0)),
      _hurried(saved["hurried"] == true),
      _stolen{saved["stolen"].at(0).toInt().value_or(0), saved["stolen"].at(1).toInt().value_or(0)} {
  for (const Value& user : saved["members"].list()) members.push_back(user.toLong().value_or(0));
}

Map MatchRecord::saved() const {
  return {{"members", List(members.begin(), members.end())},
          {"begun", _begun},
          {"turnEnded", _turnEnded},
          {"turnsEnded", _turnsEnded},
          {"gaveUp", _gaveUp},
          {"hurried", _hurried},
          {"stolen", List{_stolen[0], _stolen[1]}}};
}

void MatchRecord::add(int code, int sender, const Value& data, int64_t time) {
  const Value& content = Content(data);
  if (code == StartGame && !_begun && content.at(0).isNumber()) _begun = _turnEnded = time;
  if (!_begun || _gaveUp || playedOut()) return;
  const bool isAlone = members.size() == 1;  // and plays for both; the computer never gives up
  const int mover = _turnsEnded % 2 + 1;
  if (code == SpellRPC) cast(content);
  if (code == Surrender) _gaveUp = sender;
  if (code == ForceSurrender && !isAlone && content.toInt() == 3 - sender) _gaveUp = 3 - sender;
  if (code != ForceEndTurn && (code != EndTurn || (!isAlone && sender != mover))) return;
  if (content.at(0).toInt() != _turnsEnded / 2 + 1 || content.at(1).toInt() != mover) return;
  ++_turnsEnded;
  _turnEnded = time;
  _stolen[mover - 1] = 0;
}

void MatchRecord::cast(const Value& call) {
  constexpr int most = 15;
  if (call.at(0) == "setTurnDuration") _hurried = true;
  if (call.at(0) == "stealTime") _stolen[call.at(1) == 1] += most;
}

int64_t MatchRecord::runsOutAt(int turnTime) const {
  constexpr int pause = 5, hurriedTurn = 45;
  return _turnEnded + pause + std::min(turnTime, _hurried ? hurriedTurn : turnTime) - _stolen[_turnsEnded % 2];
}

int MatchRecord::playerOf(int64_t user) const {
  const auto found = std::ranges::find(members, user);
  return found == members.end() ? 0 : int(found - members.begin()) + 1;
}

bool MatchRecord::givenTo(int64_t user) const { return _gaveUp && playerOf(user) && _gaveUp != playerOf(user); }

// After each turn its points are shown, so ten of them take a while however fast they are played.
bool MatchRecord::mayHaveEnded(int64_t user) const {
  constexpr int64_t shortestMatch = 10;
  if (_gaveUp) return givenTo(user);  // he may have lost all the same, when his device knew nothing of it
  return playerOf(user) && playedOut() && _turnEnded - _begun >= shortestMatch;
}
}  // namespace backend
