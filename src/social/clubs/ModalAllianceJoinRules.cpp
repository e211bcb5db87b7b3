/*
 * Lets the player pick a join rule and hands the number to a callback; JoinRuleChoice holds it and
 * sets the toggles to match.
 */
#include "social/clubs/ModalAllianceJoinRules.h"

#include "core/dialogs/OpenDialog.h"
#include "core/widgets/ToggleStateButton.h"
#include "engine/names/Class.h"

void JoinRuleChoice::describe(Class<JoinRuleChoice>& c) {
  c.field("_toggles", &JoinRuleChoice::_toggles).operation("choose", &JoinRuleChoice::choose);
}

void JoinRuleChoice::choose(int rule) {
  _rule = rule;
  // Set silently, so that moving the toggles does not count as a new choice. Rule 1 turns toggle 1
  // on and 0 and 2 off.
  for (size_t i = 0; i < _toggles.size(); ++i) _toggles[i]->toggleStateSilent(int(i) == rule);
}

void ModalAllianceJoinRules::describe(Class<ModalAllianceJoinRules>& c) {
  c.field("_current", &ModalAllianceJoinRules::_current);
  c.operation("set", &ModalAllianceJoinRules::set)
      .operation("tapSave", &ModalAllianceJoinRules::tapSave);
}

Ref<ModalAllianceJoinRules> ModalAllianceJoinRules::Make(int current,
                                                         std::function<void(int rule)> choice) {
  auto dialog = openDialog<ModalAllianceJoinRules>("modal/modalAllianceJoinRules");
  dialog->_choice = std::move(choice);
  dialog->set(current);
  return dialog;
}

void ModalAllianceJoinRules::tapSave() {
  // The choice is reported on saving alone; closing otherwise leaves the caller's rule as it was.
  _choice(_current->rule());
  close();
}
