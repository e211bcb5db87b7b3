#pragma once
#include <string>
#include <vector>

#include "engine/scene/Component.h"

class MonoTray;
class Scroll;

// Lets its targets come and go, one after the other or all at once.
class PolishingTransition : public Component {
  DESCRIBED(PolishingTransition, Component)
 public:
  // Chicklets: of each item of the tray below, the first child, which the tray's layout leaves
  // alone.
  enum class TargettingScenario { Self, Children, TargetList, Chicklets };
  enum class EnterAnimations { PopIn, SlideIn };
  enum class ExitAnimations { PopOut, SlideOut };

  TargettingScenario targettingScenario = TargettingScenario::Children;
  std::vector<Ref<Node>> targets;
  EnterAnimations enterTransition = EnterAnimations::PopIn;
  std::string enterVariant;  // "Default" or "All At Once"
  bool autoPlay = true;
  float autoPlayDelay = 0;
  ExitAnimations exitTransition = ExitAnimations::PopOut;
  std::string exitVariant;

  void playEnter(std::function<void()> callback = {}, float delay = 0);
  // From now on nothing scrolls, until the next playEnter().
  void playExit(std::function<void()> callback = {}, float delay = 0);
  // "PopIn", "PopOut", "SlideIn" or "SlideOut".
  void playByName(const std::string& name, std::function<void()> callback, float delay,
                  const std::string& variant);

  void create() override;
  void start() override;

 private:
  void enterNow() { playEnter(); }
  void exitNow() { playExit(); }
  std::vector<Node*> found() const;

  Ref<MonoTray> _tray;
  Subscription _trayListener;
  bool _trayPending = false;
  std::vector<Ref<Scroll>> _scrollRects;  // stopped by the last exit
};
