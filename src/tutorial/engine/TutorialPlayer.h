#pragma once
#include <deque>
#include <memory>
#include <string>

#include "base/Global.h"
#include "data/Forward.h"
#include "engine/scene/Component.h"

class Tutorial;

// Plays a tutorial on its view once a condition holds: once for each player, and one tutorial at a
// time.
class TutorialPlayer : public Component {
  DESCRIBED(TutorialPlayer, Component)
 public:
  static inline Global<Ref<TutorialPlayer>> CurrentlyPlaying;

  void play();
  void flagSeen();

  void start() override;
  void destroyed() override;

 private:
  Held<OstrandML> when(const std::string& condition, void (TutorialPlayer::*action)());
  std::string seenKey() const;
  bool seen() const;
  void makeWay();

  std::string _name;
  // Expressions; "" is none.
  std::string _doPlayMLString = "[]", _doNotPlayMLString = "[]", _payOnStart = "[]",
              _payOnComplete = "[]";
  bool _playOnlyOnce = true, _useTutorialQueue = true;
  std::shared_ptr<Tutorial> _tutorial;
  Held<OstrandML> _doPlayML, _doNotPlayML;
  static inline Global<std::deque<Ref<TutorialPlayer>>> _PlayQueue;
};
