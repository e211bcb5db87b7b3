/*
 * Opens the dialog with the achievement groups, finds the one already open, and brings a group
 * into view, if asked with one of its achievements.
 */
#include "economy/achievements/ModalAchievements.h"

#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "data/tables/TypeSelect.h"
#include "economy/achievements/ChickletAchievementGroup.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "server/reports/AnalyticsWrapper.h"

void ModalAchievements::describe(Class<ModalAchievements>& c) {
  c.field("_tray", &ModalAchievements::_tray);
}

Ref<ModalAchievements> ModalAchievements::Make() {
  AnalyticsWrapper::ScreenVisit("achievements");
  auto dialog = openDialog<ModalAchievements>("modal/modalAchievements");
  dialog->_tray->fillWith(TypeSelect::Select("achievement_groups"));
  return dialog;
}

Ref<ModalAchievements> ModalAchievements::Singleton() {
  // One that is closing counts as none, so that callers make a new dialog instead of scrolling one
  // that is about to go.
  auto* open = Scene::First<ModalAchievements>();
  return open && !open->closing() ? open : nullptr;
}

void ModalAchievements::scrollToGroup(int groupType, int toAchievement) {
  // Relies on group ids that count up from 1 in the order of the rows: group 3 is child 2.
  Node* item = _tray->chicklets().child(size_t(groupType - 1));
  if (!item) return;
  if (toAchievement != -1)
    item->need<ChickletAchievementGroup>().showAchievement(toAchievement, true);
  _tray->scrollToChicklet(item, MonoTray::PlacementType::Center, {}, false);
}
