/*
 * Opens the dialog in its loading state and asks for the tier report, whose arrival fills the
 * grid. The rows come from the table of rewards, while tierInfo() and score() answer from the
 * report.
 */
#include "economy/tournaments/ModalAllTiers.h"

#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"

void ModalAllTiers::describe(Class<ModalAllTiers>& c) {
  c.field("grid", &ModalAllTiers::_grid).states<StateLoading, StateLoaded>();
}

Ref<ModalAllTiers> ModalAllTiers::Make() {
  auto dialog = openDialog<ModalAllTiers>("modal/modalAllTiers");
  dialog->toState<StateLoading>();
  TierReport::Ask(
      true, later(dialog.get(), [dialog](const TierReport& report) { dialog->show(report); }));
  return dialog;
}

void ModalAllTiers::show(const TierReport& report) {
  // Kept before the grid is filled, so that tierInfo() and score() already answer from this
  // report.
  _report = report;
  toState<StateLoaded>();
  _grid->fillWith(
      TypeSelect::Select("tiered_rewards")->where("reward_tier", "=", 1)->sort("cohort_min"));
}
