#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/Global.h"
#include "data/Forward.h"
#include "engine/scene/Node.h"

class DelayHost;
class Template;
struct Material;

// The root of the app's one scene, which is loaded anew whenever the player goes to another screen.
// It holds that screen's context: the node that carries all its modules.
class Game : public Component {
  DESCRIBED(Game, Component)
 public:
  static inline Global<Ref<Game>> Singleton;  // the root of the scene loaded last
  static inline Global<Held<User>> Me;        // the signed-in player, or none
  static inline Global<Held<User>> DeviceMe;
  static const Held<User>& PreferredMe();  // DeviceMe when set, else Me
  static Ref<Node> Context();              // of the current screen, or none

  static inline Global<Event<Node*, Node*>> OnContextChange;  // old or none, new
  static inline Global<Event<>> OnBeforeSceneReload;

  // What the first load of a run does before it enters its first context: it calls back when that
  // is over. The program puts the start-up sequence here, tests leave it out.
  static inline Global<std::function<void(std::function<void()> ready)>> StartUp;

  // The former name of nextFrame.
  static void WaitOneFrame(std::function<void()> action);
  // Runs the action once after so many seconds of game time, also when the scene was reloaded
  // meanwhile. Nothing cancels it: use later(this, ...), or ask whether what it is for still holds.
  static void DelayedCallback(std::function<void()> action, float delay);
  // The same as a routine that has not begun: it runs on the component that it is given, and ends
  // with it.
  static std::function<Timer(Component& host)> Delay(std::function<void()> action, float delay);
  // Loads the scene anew, enters that context there and then runs the action. The caller's step
  // runs on to its end.
  static void reloadScene(const std::string& toContext, std::function<void()> andThen = {});

  Event<Node*, Node*> onContextChange;  // after OnContextChange, for this load of the scene alone

  // Replaces the current context; none, and no event, when there is no such context.
  Node* toContext(const std::string& contextName);
  Node* toContext(int contextIndex);
  void clearContext();
  void ready();  // enters the first context of this load

  // Downloads a picture as a material. Nothing is called back when that fails.
  void LoadImage(const std::string& url, std::function<void(std::shared_ptr<Material>)> callback);

  void create() override;
  void start() override;

 private:
  Node* enter(const Template* context);

  static inline Global<int> _RunCount{0};  // roots created so far
  static inline Global<std::string> _ReloadContext;
  static inline Global<std::function<void()>> _ReloadAndThen;
  static inline Global<Ref<DelayHost>> _StaticDelayer;

  std::vector<std::shared_ptr<Template>> _contexts;
  std::string _initialContext = "contextWelcome";
  Ref<Node> _context;
};
