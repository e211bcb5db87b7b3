#pragma once
#include "core/dialogs/MonoModal.h"

class ToggleStateButton;

// Three toggles, one for each join rule, of which exactly one is on.
class JoinRuleChoice : public Component {
  DESCRIBED(JoinRuleChoice, Component)
 public:
  int rule() const { return _rule; }
  void choose(int rule);
  void start() override { choose(_rule); }

 private:
  std::vector<Ref<ToggleStateButton>> _toggles;
  int _rule = 0;
};

// Asks who may join the club.
class ModalAllianceJoinRules : public MonoModal {
  DESCRIBED(ModalAllianceJoinRules, MonoModal)
 public:
  static Ref<ModalAllianceJoinRules> Make(int current, std::function<void(int rule)> choice);
  void set(int rule) { _current->choose(rule); }
  void tapSave();

 private:
  Ref<JoinRuleChoice> _current;
  std::function<void(int)> _choice;
};
