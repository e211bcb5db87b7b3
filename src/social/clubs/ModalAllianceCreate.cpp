/*
 * Founds a club from a name, a description and a join rule. make() prepares the fields from the
 * settings; tapCreate() checks the name's length, then the cost, and then asks the server. An
 * unaffordable cost goes to ResolveML, which is handed tapCreate() to begin again with all checks.
 * While a request is out, _asking holds back further taps.
 */
#include "social/clubs/ModalAllianceCreate.h"

#include "base/Utf8.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SettingHelpers.h"
#include "data/expressions/MLDisplay.h"
#include "data/texts/Localization.h"
#include "economy/shop/ResolveML.h"
#include "engine/names/Class.h"
#include "engine/ui/InputField.h"
#include "server/commands/ServerBase.h"
#include "server/reports/AnalyticsWrapper.h"
#include "social/clubs/ChickletAllianceSearch.h"
#include "social/clubs/ModalAllianceJoinRules.h"
#include "social/people/Refusal.h"

void ModalAllianceCreate::describe(Class<ModalAllianceCreate>& c) {
  using T = ModalAllianceCreate;
  c.field("_name", &T::_name)
      .field("_description", &T::_description)
      .field("_joinRules", &T::_joinRules);
  c.field("_costDisplay", &T::_costDisplay).operation("tapCreate", &T::tapCreate);
}

Ref<ModalAllianceCreate> ModalAllianceCreate::Make() {
  auto dialog = openDialog<ModalAllianceCreate>("modal/modalAllianceCreate");
  dialog->make();
  return dialog;
}

void ModalAllianceCreate::make() {
  _cost = SettingHelpers::settingOML("alliance_create_cost_ml");
  // Without a cost the display is left as it is, and tapCreate() skips the check of funds.
  if (_cost) _costDisplay->show(_cost);
  const int shortest = SettingHelpers::settingInt("alliance_name_min"),
            longest = SettingHelpers::settingInt("alliance_name_max");
  _name->setLimit(longest);
  _name->setPlaceholder(localized("{0} to {1} characters", {shortest, longest}));
  _description->setLimit(SettingHelpers::settingInt("alliance_desc_public_max"));
}

void ModalAllianceCreate::tapCreate() {
  static constexpr int nameTaken = -2, profane = -8;
  if (_asking) return;
  const int shortest = SettingHelpers::settingInt("alliance_name_min");
  // Spaces at both ends do not count: with a minimum of 3, " ab " has length 2 and is turned down.
  const int length = int(Utf8::Length(Utf8::Trim(_name->text())));
  if (length < shortest || length > _name->limit()) {
    ModalMessage::Sorry(localized(Localization::NAME_LENGTH_MIN_MAX, {shortest, _name->limit()}));
    return;
  }
  if (_cost && !_cost->canAfford()) {
    ResolveML(_cost, later(this, [this] { tapCreate(); }));
    return;
  }

  _asking = true;
  // The answer holds a Ref instead of a bare this, so the outcome is still shown when the dialog
  // has gone by then.
  auto answered = [dialog = Ref(this)](const auto& reply) {
    // Cleared before the refusal is looked at, so that the player can try another name.
    if (dialog) dialog->_asking = false;
    if (toldOfRefusal(reply, {{nameTaken, localized(Localization::ALLIANCE_NAME_TAKEN)},
                              {profane, localized(Localization::FILTERED_NAME_WARNING)}}))
      return;
    AnalyticsWrapper::Custom("create_club");
    showOutcome(*reply, ChickletAllianceSearch::ClubWasJoined);
    if (dialog) dialog->close();
  };
  ServerBase::AllianceCreate(_name->text(), _joinRules->rule(), "", _description->text(), answered,
                             true);
}
