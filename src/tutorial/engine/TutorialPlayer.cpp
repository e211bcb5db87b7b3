/*
 * Decides when a tutorial on this view starts and keeps queued ones from overlapping. start loads
 * the script and watches two conditions: one plays it, the other just marks it as seen. play
 * either takes the shared CurrentlyPlaying slot or joins the shared queue, and makeWay frees the
 * slot and lets the next one in a frame later.
 */
#include "tutorial/engine/TutorialPlayer.h"

#include <algorithm>

#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "server/commands/ServerBase.h"
#include "tutorial/engine/Tutorial.h"

void TutorialPlayer::describe(Class<TutorialPlayer>& c) {
  using P = TutorialPlayer;
  c.field("tutorial", &P::_name)
      .field("playOnlyOnce", &P::_playOnlyOnce)
      .field("useTutorialQueue", &P::_useTutorialQueue);
  c.field("doPlayMLString", &P::_doPlayMLString).field("doNotPlayMLString", &P::_doNotPlayMLString);
  c.field("payOnStart", &P::_payOnStart).field("payOnComplete", &P::_payOnComplete);
}

void TutorialPlayer::start() {
  _tutorial = _name.empty() ? nullptr : Tutorial::Create(_name);
  if (!_tutorial) return;
  // Asked first, so that the mark is already requested when seen() is checked below.
  _doNotPlayML = when(_doNotPlayMLString, &TutorialPlayer::flagSeen);
  if (!_playOnlyOnce || !seen()) _doPlayML = when(_doPlayMLString, &TutorialPlayer::play);
}

// Answers the condition while it has to be watched.
Held<OstrandML> TutorialPlayer::when(const std::string& condition,
                                     void (TutorialPlayer::*action)()) {
  if (condition.empty()) return nullptr;
  auto watched = OstrandML::Make(condition);
  // If the condition holds already, the action runs at once and there is nothing to keep.
  if (watched->canAfford()) return (this->*action)(), nullptr;
  watched->activateEvents();
  watched->onProgress.listen(this, [this, action](OstrandML& changed) {
    if (!changed.canAfford()) return;
    // Disposed of before the action, so that further progress does not trigger it again.
    changed.dispose();
    (this->*action)();
  });
  return watched;
}

// Turns "First Match!" into "seen_First_Match". Spaces have to be replaced before the erase, which
// would otherwise drop them.
std::string TutorialPlayer::seenKey() const {
  std::string key = "seen_" + _name;
  std::ranges::replace(key, ' ', '_');
  std::erase_if(key, [](unsigned char c) { return !std::isalnum(c) && c != '_' && c != '.'; });
  return key;
}

bool TutorialPlayer::seen() const { return Game::Me->personal()->getString(seenKey()) == "1"; }

void TutorialPlayer::flagSeen() {
  if (!seen()) ServerBase::TutorialSeen{seenKey()};
}

void TutorialPlayer::play() {
  // A queued player has neither paid nor been marked as seen; that happens when its turn comes and
  // play runs again.
  if (CurrentlyPlaying && _useTutorialQueue) return _PlayQueue->push_back(this);
  CurrentlyPlaying = this;
  // Marked at the start, so a tutorial that is broken off counts as seen too.
  if (_playOnlyOnce) flagSeen();
  OstrandML::Make(_payOnStart)->pay();
  _tutorial->play([this] {
    OstrandML::Make(_payOnComplete)->pay();
    makeWay();
  });
}

void TutorialPlayer::makeWay() {
  // A player that was merely waiting must not free the slot of the one that is playing.
  if (CurrentlyPlaying.get() != this) return;
  CurrentlyPlaying = nullptr;
  nextFrame([] {  // by then those are gone whose screen goes with this one
    while (!CurrentlyPlaying && !_PlayQueue->empty()) {
      Ref<TutorialPlayer> next = _PlayQueue->front();
      _PlayQueue->pop_front();
      if (next) next->play();
    }
  });
}

void TutorialPlayer::destroyed() {
  // A killed tutorial does not call its completion callback, so the slot has to be freed here.
  if (_tutorial) _tutorial->forceKill();
  makeWay();
}
