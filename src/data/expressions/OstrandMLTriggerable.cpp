/*
 * Goes through a design table once, in create(), and makes a view for the rows whose condition is
 * met already. For the others it listens until the condition is met. Both ways end in trigger(),
 * which marks the row in the player's row set, and create() passes over marked rows.
 */
#include "data/expressions/OstrandMLTriggerable.h"

#include "base/Log.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"

void OstrandMLTriggerable::describe(Class<OstrandMLTriggerable>& c) {
  using T = OstrandMLTriggerable;
  c.field("_typeTableName", &T::_typeTableName).field("_ostrandMLColumn", &T::_ostrandMLColumn);
  c.field("_rowSetName", &T::_rowSetName).field("_checkFrequency", &T::_checkFrequency);
  c.field("_template", &T::_template);
}

Held<OstrandRow> OstrandMLTriggerable::mark(int id) const {
  return Game::Me->getRowSet(_rowSetName).getOrCreate(id);
}
bool OstrandMLTriggerable::alreadyTriggered(int id) const {
  return mark(id)->getInt("triggered") == 1;
}

void OstrandMLTriggerable::create() {
  if (!_template) return Log::Error("No template for the conditions of " + node().path());
  auto table = TypeSelect::Select(_typeTableName);
  if (!table) return;
  for (const auto& row : table->toList()) {
    if (alreadyTriggered(row->id())) continue;
    auto condition = OstrandML::Make(row->getJson(_ostrandMLColumn));
    if (condition->canAfford()) {
      trigger(row);
      continue;
    }
    condition->activateEvents(_checkFrequency);
    // The condition is kept next to its subscription, since its events last only as long as
    // somebody holds it.
    _listeners.emplace_back(condition, condition->onProgress.add(this, [this, row](OstrandML& now) {
      if (!now.canAfford()) return;
      // Disposed of first, so that rows changed by trigger() or the new view cannot set it off
      // again.
      now.dispose();
      trigger(row);
    }));
  }
}

void OstrandMLTriggerable::trigger(const Held<TypeRow>& typeRow) {
  mark(typeRow->id())->set("triggered", 1);
  Node* made = _template->make();
  if (auto* view = made->get<IOstrandMLTriggerable>()) view->make(typeRow);
}
