#pragma once
#include "core/machines/MonoStateMachine.h"

// A notice about a player that slides in at the top, stays for a while and goes.
class SharedToast : public MonoStateMachine {
  DESCRIBED(SharedToast, MonoStateMachine)
 public:
  class ParentState;
  class StateAction;
  class StateActionComplete;

  // closeAction: when the player closes it. buttonAction: on its button, which there is only with
  // one. callback: when it is gone; whoever has more toasts shows the next one then.
  static Ref<SharedToast> Make(const std::string& userid, const std::string& text,
                               Action closeAction = {}, Action buttonAction = {},
                               const std::string& actionIcon = "", Action callback = {});
  void make(const std::string& userid, const std::string& text, Action closeAction,
            Action buttonAction, const std::string& actionIcon, Action callback);

  void action();  // the button was tapped
  void close();

  void start() override;

 private:
  void goDown();
  float lowPlace() const;

  Ref<Node> _container, _actionButton;
  Action _closeAction, _buttonAction, _callback;
  bool _down = false;
};
