/*
 * Plays tweens and actions along one time line. The Sequence methods put them in through `add`,
 * which notes an item and its moments, and `measure` sorts the moments before the start. From then
 * on `show` turns pass and time into a place, and `goTo` runs through the moments between the old
 * place and the new one, then moves the active items. Items are marked `inside`, so that the app
 * leaves their steps to the sequence. Everything has to be put in before the sequence runs.
 */
#include <algorithm>

#include "base/Log.h"
#include "engine/tween/Ornament.h"
#include "engine/tween/Playback.h"

// Beginnings and ends of all items, in order of time, then of adding. What lies between two frames
// is run through in this order; after that the items in progress move on.
struct SequencePlayback : Playback {
  struct Item {
    std::shared_ptr<Playback> playback;  // none: an action
    std::function<void()> action;
    double begin;
    bool active = false;
  };
  // Names its item by index, since pointers would break when `items` grows. An action has only a
  // beginning.
  struct Moment {
    double time;
    uint32_t item;
    bool end;
  };

  SequencePlayback() { ease = Ease::Linear; }

  void add(double begin, std::shared_ptr<Playback> playback, std::function<void()> action = {});
  void measure() override;
  void begin() override {}
  void show(int pass, double time, bool actions) override;
  void enterPass(bool forward) override;
  void again(bool carryOn) override;
  bool gone() const override;
  bool moves() const override;
  bool drop(const Object* target) override;

  void goTo(double time, bool actions);
  void passForward(const Moment& moment, bool actions);
  void passBack(const Moment& moment, bool actions);

  std::vector<Item> items;
  std::vector<Moment> moments;  // sorted when it begins
  // Splits `moments`: those before this index are passed, the others still lie ahead.
  size_t passed = 0;            // moments that lie behind
  double place = 0;
  double lastBegin = 0;  // J; the end of everything, E, is the length
};

void SequencePlayback::add(double begin, std::shared_ptr<Playback> playback,
                           std::function<void()> action) {
  if (begun || at > 0) return Log::Error("A sequence that runs already takes nothing more");
  double end = begin;
  if (playback) {
    if (playback->inside) return Log::Error("A tween is put into two sequences");
    if (playback->passes < 0) {
      Log::Error("An endless tween inside a sequence runs once");
      playback->passes = 1;
    }
    playback->inside = true;
    // A length that follows from a speed must be known before the end can be placed.
    playback->measure();
    if (playback->rate <= 0) playback->rate = 1;
    // Delay and rate of the item are worked into its two moments. Put at 2 with delay 1, length 3
    // and rate 2, it begins at 2.5 and ends at 4. The delay is then cleared, or it would be waited
    // for twice.
    begin += playback->delay / playback->rate;
    end = begin + playback->total() / playback->rate;
    playback->at = playback->delay = 0;
  }
  auto item = uint32_t(items.size());
  items.push_back({std::move(playback), std::move(action), begin});
  moments.push_back({begin, item, false});
  if (items.back().playback) moments.push_back({end, item, true});
  lastBegin = begin;
  length = std::max(length, end);
}

// Times that differ by less than a frame could tell are one time, where the order of adding counts.
void SequencePlayback::measure() {
  // Times are rounded to whole steps of Close, because comparing with a tolerance would give no
  // consistent order. The stable sort keeps the beginning before the end for an item of no length.
  auto order = [](const Moment& moment) {
    return std::pair(std::llround(moment.time / Close), moment.item);
  };
  std::stable_sort(moments.begin(), moments.end(),
                   [&](const Moment& a, const Moment& b) { return order(a) < order(b); });
}

void SequencePlayback::show(int pass, double time, bool actions) {
  double share = length > 0 ? time / length : 1;
  if (loop == Loop::Yoyo && pass % 2) share = 1 - share;
  // An ease such as back leaves 0 to 1, but there is nothing before the start or after the end, so
  // the place is clamped. With length 4, time 1 of a yoyo's second pass is place 3.
  goTo(ease == Ease::Linear ? share * length : std::clamp(eased(ease, share), 0.0, 1.0) * length,
       actions);
}

void SequencePlayback::goTo(double time, bool actions) {
  const int run = runs;  // an action that stops or restarts the sequence changes it
  // Staying at the same place counts as forward, so that moments at time 0 are passed on the first
  // show.
  const bool forward = time >= place;
  place = time;
  if (forward) {
    while (passed < moments.size() && moments[passed].time <= time + Close) {
      passForward(moments[passed++], actions);
      if (run != runs || stopped) return;
    }
  } else {
    while (passed && moments[passed - 1].time >= time - Close) {
      passBack(moments[--passed], actions);
      if (run != runs || stopped) return;
    }
  }
  for (Item& item : items) {
    if (!item.active) continue;
    double own = (time - item.begin) * item.playback->rate;
    if (forward)
      item.playback->forward(own, actions);
    else
      item.playback->back(own, actions);
    if (run != runs || stopped) return;
  }
}

// An item is sent exactly to its start or its full time, so it reaches its end value even when one
// frame jumps over all of it.
void SequencePlayback::passForward(const Moment& moment, bool actions) {
  Item& item = items[moment.item];
  if (!item.playback) {
    if (actions) run(item.action);
    return;
  }
  item.active = !moment.end;
  if (!item.playback->gone())
    item.playback->forward(moment.end ? item.playback->total() : 0, actions);
}

// The mirror of `passForward`: going back over an end wakes the item, going back over its
// beginning puts it to rest at 0. Actions run on the way back too.
void SequencePlayback::passBack(const Moment& moment, bool actions) {
  Item& item = items[moment.item];
  if (!item.playback) {
    if (actions) run(item.action);
    return;
  }
  item.active = moment.end;
  if (!item.playback->gone()) item.playback->back(moment.end ? item.playback->total() : 0, actions);
}

// Back and forth the items stay as they are; otherwise all of them begin anew.
void SequencePlayback::enterPass(bool forward) {
  if (loop == Loop::Yoyo) return;
  if (!forward) return goTo(length, false);
  // Quietly puts the items back to their starts before they are told to read them anew. With
  // Loop::Add they stay where they are and carry on from there.
  if (loop == Loop::Restart) goTo(0, false);
  for (Item& item : items)
    if (item.playback) item.playback->again(loop == Loop::Add);
  passed = 0;
  place = 0;
}

void SequencePlayback::again(bool carryOn) {
  Playback::again(carryOn);
  for (Item& item : items) {
    item.active = false;
    if (item.playback) item.playback->again(carryOn);
  }
  passed = 0;
  place = 0;
}

// Only an endless sequence ends because its targets are gone. A finite one runs on to its end, so
// its actions still happen, and one that holds no tweens is never gone.
bool SequencePlayback::gone() const {
  auto tween = [](const Item& item) { return item.playback != nullptr; };
  return passes < 0 && !moves() && std::any_of(items.begin(), items.end(), tween);
}

bool SequencePlayback::moves() const {
  return !stopped && std::any_of(items.begin(), items.end(), [](const Item& item) {
    return item.playback && item.playback->moves();
  });
}

bool SequencePlayback::drop(const Object* target) {
  bool dropped = false;
  for (Item& item : items)
    if (item.playback && !item.playback->stopped) dropped |= item.playback->drop(target);
  // The other items go on; the sequence stops only when none of them moves any more.
  if (dropped && !moves()) stop();
  return dropped;
}

static SequencePlayback& of(const std::shared_ptr<Playback>& playback) {
  return static_cast<SequencePlayback&>(*playback);
}

Ornament::Ornament() { _playback->isOrnament = true; }

Sequence::Sequence() {
  // Listed at once, yet first stepped in a later frame, which leaves the rest of this one for
  // putting items in.
  _playback = std::make_shared<SequencePlayback>();
  _playback->list();
}

Sequence& Sequence::append(const Tween& item) { return put(of(_playback).length, item); }
// `lastBegin` includes the delay of the item before, so a joined one starts when that one really
// moves.
Sequence& Sequence::join(const Tween& item) { return put(of(_playback).lastBegin, item); }
Sequence& Sequence::insert(float seconds, const Tween& item) { return put(seconds, item); }

Sequence& Sequence::put(double seconds, const Tween& item) {
  if (item) of(_playback).add(seconds, item._playback);
  return *this;
}

Sequence& Sequence::wait(float seconds) {
  SequencePlayback& sequence = of(_playback);
  // After a wait, `join` starts where the wait starts and `append` where it ends: with length 2
  // and a wait of 1, at 2 and at 3.
  sequence.lastBegin = sequence.length;
  sequence.length += std::max(0.0f, seconds);
  return *this;
}

Sequence& Sequence::call(std::function<void()> run) {
  of(_playback).add(of(_playback).length, nullptr, std::move(run));
  return *this;
}
