#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/Event.h"
#include "base/Global.h"
#include "base/Value.h"

class Node;
class TutorialStep;

// Plays a script of resources/tutorial, one step after the other. It keeps itself alive while it
// plays.
class Tutorial : public Object, public std::enable_shared_from_this<Tutorial> {
 public:
  static inline Global<bool> Enabled{true};  // off, there are no scripts

  // None when there is no such script. Variant -1 lets the player's test bucket choose.
  static std::shared_ptr<Tutorial> Create(const std::string& name, int variant = -1);
  static std::shared_ptr<Tutorial> Playing(std::string_view name);
  Tutorial(std::string name, int variant, List steps)
      : _name(std::move(name)), _variant(variant), _steps(std::move(steps)) {}

  Event<> onTutorialStepFinished, onTutorialPaused, onTutorialResumed;

  void play(std::function<void()> onComplete = {});
  void forceKill();  // and leaves nothing behind
  void pause();
  void unpause();

  const std::string& name() const { return _name; }  // without the variant
  const List& steps() const { return _steps; }
  bool isPlaying() const { return _isPlaying; }
  bool isPaused() const { return _isPaused; }
  int playingStep() const { return _playingStep; }

  // For its steps.
  void onStepComplete();
  bool jumpTo(std::string_view label);
  void saveToCache(std::string_view key, Value object) { _objectCache.set(key, std::move(object)); }
  const Value& retrieveFromCache(std::string_view key) const { return _objectCache[key]; }
  Node& own(Node& view);                    // it goes when the tutorial is killed
  void onKill(std::function<void()> undo);  // the last first

 private:
  void playStep();
  void leaveStep();
  void stop();
  void scheduleServerLog();

  const std::string _name;
  const int _variant;
  const List _steps;
  std::shared_ptr<TutorialStep> _step;
  std::function<void()> _onComplete;
  std::vector<std::function<void()>> _undo;
  Map _objectCache;
  int _playingStep = -1;
  bool _isPlaying = false, _isPaused = false, _serverLogScheduled = false;
};
