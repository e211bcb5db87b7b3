/*
 * Turns what the player does in a match into seconds of play. CountThisMatch has the unlocks made,
 * and those with an active row subscribe to one event and count it. At its target an unlock
 * reports through onUnlocked to addTime, which banks its seconds and drops it from the list.
 * PlayThen later starts the game, which reads the bank, or goes straight on when this match was
 * not counted.
 */
#include "dice/rules/MinigameManager.h"

#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "dice/rules/Minigame.h"
#include "engine/names/Class.h"
#include "match/players/LocalPlayerManager.h"
#include "spells/hint/InspirationManager.h"
#include "tutorial/engine/Tutorial.h"

// --- What is counted ---

void MinigameManager::Unlock::initialize(int id) {
  auto row = TypeSelect::Select("minigame_unlock_targets", id);
  _name = row->getString("name");
  _target = row->getInt("target");
  _timeToAdd = row->getFloat("time_added");
  if (row->getInt("active") > 0) addListeners();
}

void MinigameManager::Unlock::count(Event<>& uses) {
  _counting = uses.add(this, [this] { used(); });
}

void MinigameManager::Unlock::used() {
  // With a target of 3 the third use unlocks; the count then stands still.
  if (_unlocked || ++_used < _target) return;
  auto kept = shared_from_this();  // the manager lets go of it
  removeListeners();
  // Set before the event, so that its listeners already see the new state.
  _unlocked = true;
  onUnlocked(*this);
}

class MinigameManager::SpellCounter : public Unlock {
  void addListeners() override {
    count(Context::Get<LocalPlayerManager>()->localPlayers().at(0)->onSpellUsed);
  }
};

class MinigameManager::InspireCounter : public Unlock {
  void addListeners() override { count(Context::Get<InspirationManager>()->onInspiredUsed); }
};

class MinigameManager::AdCounter : public Unlock {
  void addListeners() override {
    _toUnlockText = "Watch Ad";
    // It listens to its own toUnlock, which both counts the tap and gives the row its button.
    count(toUnlock);
  }
};

// --- The bank ---

void MinigameManager::describe(Class<MinigameManager>& c) {
  c.operation("addListeners", &MinigameManager::addListeners);
  c.operation("startMinigame", &MinigameManager::startMinigame);
}

void MinigameManager::CountThisMatch() {
  Ref<MinigameManager> manager = Context::Get<MinigameManager>();
  if (manager && !Tutorial::Playing("mainTutorial") &&
      SettingHelpers::settingBool("minigame_after_match"))
    manager->addListeners();
}

void MinigameManager::PlayThen(std::function<void()> then) {
  Ref<MinigameManager> manager = Context::Get<MinigameManager>();
  if (!manager || !manager->_listeners) return then();
  if (!manager->_minigame) manager->startMinigame(std::move(then));
}

void MinigameManager::addListeners() {
  // A second call changes nothing, so neither the unlocks nor the total time are doubled.
  if (std::exchange(_listeners, true)) return;
  _unlocks = {std::make_shared<SpellCounter>(), std::make_shared<InspireCounter>(),
              std::make_shared<AdCounter>()};
  int id = 0;
  for (const auto& unlock : _unlocks) {
    // Ids follow the list above: 1 spells, 2 inspirations, 3 ads. Changing its order would pair
    // the counters with other rows.
    unlock->initialize(++id);
    unlock->onUnlocked.listen(this, [this](Unlock& reached) { addTime(reached); });
    _totalTime += unlock->timeToAdd();
  }
}

void MinigameManager::addTime(Unlock& unlock) {
  _minigameTime += unlock.timeToAdd();
  std::erase_if(_unlocks, [&](const auto& open) { return open.get() == &unlock; });
  onTimeUpdated(_minigameTime);
}

void MinigameManager::startMinigame(std::function<void()> afterMinigame) {
  _minigame = std::make_shared<Minigame>(*this, std::move(afterMinigame));
}
