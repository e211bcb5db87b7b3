#include "backend/wire/Queue.h"

#include <algorithm>
#include <cmath>

namespace backend {
// How long others wait for a player who comes for the first time: many pieces of work, the longest
// of 4 ms.
constexpr double FirstStart = 0.00005;

void Queue::enter(const Guest& guest, Action work) {
  const std::string who = std::to_string(guest.player), there = who + " at " + guest.address;
  Line& line = _lines[there];
  if (line.works.empty()) {
    line.areStrangers = !guest.player;
    line.own = burdenOf(line.areStrangers ? there : who);
    line.home = guest.address.empty() ? line.own : burdenOf(guest.address);
  }
  line.works.push_back({++_lastNumber, std::move(work)});
}

std::shared_ptr<Queue::Burden> Queue::burdenOf(const std::string& who) {
  auto& burden = _burdens[who];
  if (!burden) burden = std::make_shared<Burden>();
  return burden;
}

void Queue::Burden::add(double seconds) {
  work += seconds;
  waits += seconds * seconds;
}

// A whole school may be behind one address.
double Queue::Line::total(double Burden::*part) const {
  constexpr double together = 10;
  return std::max((*own).*part / (areStrangers ? together : 1), (*home).*part / together);
}

bool Queue::Line::isHeavy() const {
  constexpr double heavy = 0.5;  // seconds: one in a hundred, also on a slow machine
  return total(&Burden::work) > heavy;
}

std::tuple<double, double, int64_t> Queue::Line::place() const {
  auto beyondUsual = [](double burden) { return std::max(0.0, burden - FirstStart); };
  return {beyondUsual(total(&Burden::waits)), beyondUsual(own->waits), works.front().number};
}

double Queue::serve() {
  constexpr double rest = 3;  // times as long as the work
  constexpr double forever = 3600;
  const double began = _clock(), workedBefore = _worked();
  forget(began);
  // Or whoever comes would always find it at work for a heavy one.
  const bool rests = began < _restsUntil;
  const auto next = std::ranges::min_element(_lines, {}, [=](const auto& entry) {
    return std::pair(rests && entry.second.isHeavy(), entry.second.place());
  });
  if (next == _lines.end()) return forever;
  const bool isHeavy = next->second.isHeavy();
  if (isHeavy && rests) return _restsUntil - began;

  const std::shared_ptr<Burden> own = next->second.own, home = next->second.home;
  const Action work = std::move(next->second.works.front().run);
  next->second.works.pop_front();
  if (next->second.works.empty()) _lines.erase(next);
  work();
  const double took = _worked() - workedBefore;
  own->add(took);
  if (home != own) home->add(took);
  if (isHeavy) _restsUntil = _clock() + rest * took;
  return 0;
}

// In half a minute, half of it.
void Queue::forget(double now) {
  constexpr double halfLife = 30, nothing = 0.001;
  if (now < _forgotAt + halfLife / 10) return;
  const double left = std::exp2((_forgotAt - now) / halfLife);
  _forgotAt = now;
  for (auto& [who, burden] : _burdens) {
    burden->work *= left;
    burden->waits *= left;
  }
  std::erase_if(_burdens, [=](const auto& entry) {
    return entry.second->work < nothing && entry.second.use_count() == 1;
  });
}
}  // namespace backend
