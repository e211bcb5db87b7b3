#pragma once
#include <functional>

#include "core/dialogs/MonoModal.h"
#include "data/Forward.h"

class AdWatchButton;

// Before a match: reminds a player who has hardly any spells or hints left, and offers more.
class ModalLowSpells : public MonoModal {
  DESCRIBED(ModalLowSpells, MonoModal)
 public:
  static bool LowOnSpells();
  static bool LowOnInspire();
  static bool IsDue();
  static bool PlayerIsNew();  // nothing at all stands between his first matches

  static Ref<ModalLowSpells> Make(std::function<void()> playCallback,
                                  std::function<void()> dismissed = {});
  void tapContinue();     // plays
  void close() override;  // in any other way: dismissed

 private:
  struct StateSpells : MonoState {};
  struct StateInspire : MonoState {};

  void make(std::function<void()> playCallback);
  void showButtons();
  void reveal(const Held<OstrandML>& gift);

  // The first of each two while the player is low, the second once he has enough.
  Ref<Node> _buttonSpellContinue, _buttonSpellContinue2;
  Ref<Node> _buttonInspireContinue, _buttonInspireContinue2;
  std::vector<Ref<AdWatchButton>> _offers;
  std::function<void()> _playCallback, _dismissed;
};
