/*
 * Declares the dialog that founds a club, with its price and a guard against double requests.
 */
#pragma once
#include "core/dialogs/MonoModal.h"

class InputField;
class JoinRuleChoice;
class MLDisplay;

// Founds a club.
class ModalAllianceCreate : public MonoModal {
  DESCRIBED(ModalAllianceCreate, MonoModal)
 public:
  static Ref<ModalAllianceCreate> Make();
  void make();
  void tapCreate();

 private:
  Ref<InputField> _name, _description;
  Ref<JoinRuleChoice> _joinRules;
  Ref<MLDisplay> _costDisplay;
  // Null when founding costs nothing.
  Held<OstrandML> _cost;
  // True from the request to its answer.
  bool _asking = false;
};
