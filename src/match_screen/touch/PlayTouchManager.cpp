#include "match_screen/touch/PlayTouchManager.h"

#include <algorithm>

#include "core/canvas/CameraFinder.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Context.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Input.h"
#include "engine/ui/Interface.h"
#include "match/board/Tile.h"
#include "match/players/Player.h"
#include "match/turns/RoundManager.h"
#include "match_screen/board/SharedGameBoardCell.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/touch/PlayTouchStates.h"
#include "match_screen/touch/SharedSelectMultipleTiles.h"
#include "spells/cards/SharedSpell.h"
#include "spells/cards/SharedSpellDescription.h"
#include "spells/casting/Spell.h"

Vector PlayTouchManager::ParentState::fingerAt(float z) const {
  const Vector place = CameraFinder::Main()->screenToWorld(finger()->position());
  return {place.x, place.y, z};
}

// --- Cards ---

class PlayTouchManager::StateDragSpell : public ParentState {
 public:
  void with(SharedSpell& card) {
    _sharedSpell = card;
    Tween::Stop(&card.node());  // it may have been caught in flight
    _rise = Tween::MoveZ(card.node(), -1, 0.5f);
    Tween::Scale(card.node(), 1, 0.1f);
    Tween::Turn(card.node(), {}, 0.1f);
    frame();
  }
  void frame() override {
    constexpr float castFrom = -3.3f;  // a height in the world: the lower edge of the board
    Node& card = _sharedSpell->node();
    if (finger()) return card.setWorldPosition(fingerAt(card.worldPosition().z));
    _casts = !wasCancelled() && card.worldPosition().y >= castFrom;
    manager().toIdle();  // first: the spell may begin a pick
    if (_casts) _sharedSpell->spell().cast();
  }
  void exit() override {
    _rise.stop();  // after a quick drop it would outlast the flight home
    if (_sharedSpell && !_casts) _sharedSpell->moveToHome();
  }

 private:
  Ref<SharedSpell> _sharedSpell;
  Tween _rise;
  bool _casts = false;
};

// Waits for a whole tap, wherever that is.
class PlayTouchManager::StateCatchAll : public ParentState {
 public:
  void with(std::function<void()> callback) { _callback = std::move(callback); }
  void frame() override {
    if (!std::exchange(_pressed, finger()) || finger()) return;
    if (_callback) _callback();
    if (!exited()) manager().toIdle();  // the callback may have begun a pick
  }

 private:
  std::function<void()> _callback;
  bool _pressed = false;
};

class PlayTouchManager::StateInspectSpell : public ParentState {
 public:
  void with(SharedSpell& view) {
    _sharedSpell = view;
    Node& card = view.node();
    Tween::Stop(&card);  // it may have been caught in flight
    Sequence opening;
    opening.append(Tween::LocalMoveZ(card, -2, 0.1f))
        .append(Tween::Move(card, {0, 1, -2}, 0.25f))
        .join(Tween::Scale(card, 1.5f, 0.25f))
        .join(Tween::Turn(card, {}, 0.25f));
    _ins = TweenHelpers::AppendSound(opening, "sfxViewSpell");
    view.turnFaceUp();
    _visual = SharedSpellDescription::Make(view.spell());
  }
  void frame() override {
    if (std::exchange(_pressed, finger()) && !finger()) manager().toIdle();
  }
  void exit() override {
    _ins.stop();
    if (_visual) _visual->close();
    if (!_sharedSpell) return;
    Sequence closing;
    closing.append(Tween::LocalMoveZ(_sharedSpell->node(), -2, 0.1f))
        .join(Tween::Scale(_sharedSpell->node(), 1, 0.1f))
        .call(later(_sharedSpell.get(), [card = _sharedSpell] {
          card->turnToRest();
          card->moveToHome();
        }));
    TweenHelpers::AppendSound(closing, "sfxMinimizeSpell");
  }

 private:
  Ref<SharedSpell> _sharedSpell;
  Ref<SharedSpellDescription> _visual;
  Tween _ins;
  bool _pressed = false;
};

// --- Before it is known what the finger wants ---

class PlayTouchManager::StatePress : public ParentState {
 public:
  void enter(const Map&) override {
    _touch = finger();
    if (auto hit = manager().raycast()) {
      _sharedTile = hit.node->above<SharedTile>();
      _sharedSpell = hit.node->above<SharedSpell>();
    }
  }
  void frame() override {
    constexpr float slack = 10;  // pixels
    if (_sharedSpell && _sharedSpell->leaving()) _sharedSpell = nullptr;
    if (!finger())
      tapped();
    else if (finger() != _touch)  // another one has landed on something
      toState<StatePress>();
    else if (finger()->delta().length() > slack)
      moved();
  }

 private:
  void tapped() {
    if (_sharedSpell && _sharedSpell->spell().inspectable())
      return toState<StateInspectSpell>()->with(*_sharedSpell);
    if (_sharedTile && _sharedTile->tile()->isLocked()) ShowLockedMessage(*_sharedTile);
    manager().toIdle();
  }
  void moved() {
    if (_sharedSpell && canCast(_sharedSpell->spell()))
      toState<StateDragSpell>()->with(*_sharedSpell);
    else if (_sharedTile && StateDragTile::CanDrag(*_sharedTile->tile()))
      toState<StateDragTile>()->with(*_sharedTile);
  }
  static bool canCast(const Spell& spell) {
    return spell.player->isLocallyControlled() && !spell.casted;
  }

  const Touch* _touch = nullptr;
  Ref<SharedTile> _sharedTile;
  Ref<SharedSpell> _sharedSpell;
};

class PlayTouchManager::StateIdle : public ParentState {
  void frame() override {
    if (finger()) toState<StatePress>();
  }
};

// --- Picks ---

// The first thing that the finger meets and that may be picked is chosen when the finger lifts.
template <class Thing>
class PlayTouchManager::StateSelect : public ParentState {
 public:
  void with(std::function<void(Thing*)> callback) { _callback = std::move(callback); }
  void frame() override {
    if (finger() && !_selection) _selection = underFinger();
    if (finger() || !_selection) return;
    Thing& selection = *std::exchange(_selection, nullptr);
    if (!wasCancelled()) picked(selection);
  }

 private:
  virtual Thing* underFinger() const = 0;
  virtual void picked(Thing& thing) {
    const auto callback = std::move(_callback);
    manager().toIdle();  // first: the callback may begin the next pick
    callback(&thing);
  }

  std::function<void(Thing*)> _callback;
  Thing* _selection = nullptr;
};

template <class Thing>
static bool isAmong(const std::vector<Thing*>& things, const Thing* thing) {
  return std::ranges::find(things, thing) != things.end();
}

class PlayTouchManager::StateSelectableTile : public StateSelect<Tile> {
 protected:
  Tiles _targets;

 private:
  Tile* underFinger() const override {
    auto* view = viewUnderFinger<SharedTile>(
        [&](const auto& each) { return isAmong(_targets, each.tile()); });
    return view ? view->tile() : nullptr;
  }
};

class PlayTouchManager::StateSelectTile : public StateSelectableTile {
 public:
  void with(Tiles targets, std::function<void(Tile*)> callback) {
    _targets = std::move(targets);
    StateSelect::with(std::move(callback));
  }
};

class PlayTouchManager::StateSelectMultipleTiles : public StateSelectableTile {
 public:
  void with(Tiles targets, const std::string& message, std::function<void(const Tiles&)> answer) {
    _targets = std::move(targets);
    auto done = [this, answer] {
      manager().toIdle();
      answer(_ret);
    };
    _art = SharedSelectMultipleTiles::Make(later(this, done), message);
  }
  void exit() override {
    if (_art) destroy(_art->node());
    if (node().dying()) return;  // the tiles may have gone first
    for (Tile* tile : _ret) tile->setSelected(false);
  }

 private:
  void picked(Tile& tile) override {
    if (!std::erase(_ret, &tile)) _ret.push_back(&tile);
    tile.setSelected(isAmong(_ret, &tile));
  }

  Tiles _ret;
  Ref<SharedSelectMultipleTiles> _art;
};

class PlayTouchManager::StateSelectCell : public StateSelect<GameBoardCell> {
  GameBoardCell* underFinger() const override {
    auto* view =
        viewUnderFinger<SharedGameBoardCell>([](const auto& each) { return !each.cell()->tile(); });
    return view ? view->cell() : nullptr;
  }
};

class PlayTouchManager::StateSelectSpell : public StateSelect<Spell> {
 public:
  void with(std::vector<Spell*> candidates, std::function<void(Spell*)> callback) {
    _candidates = std::move(candidates);
    StateSelect::with(std::move(callback));
  }

 private:
  Spell* underFinger() const override {
    auto* view = viewUnderFinger<SharedSpell>(
        [&](const auto& each) { return isAmong(_candidates, &each.spell()); });
    return view ? &view->spell() : nullptr;
  }

  std::vector<Spell*> _candidates;
};

// --- The manager ---

void PlayTouchManager::describe(Class<PlayTouchManager>& c) {
  c.stage(FrameStage::Touch);
  c.operation("toIdle", &PlayTouchManager::toIdle)
      .operation("abortCatchAll", &PlayTouchManager::abortCatchAll);
}

void PlayTouchManager::create() {
  BaseTouchManager::create();
  toIdle();
}

bool PlayTouchManager::touchesSomething(const Finger& finger) const {
  if (Interface::Covered(finger.id)) return false;
  return std::ranges::any_of(
      Physics::Hits(CameraFinder::Main()->ray(finger.at)), [](const Physics::Meeting& hit) {
        return hit.node->above<SharedTile>() || hit.node->above<SharedSpell>();
      });
}

void PlayTouchManager::toIdle() { toState<StateIdle>(); }

void PlayTouchManager::selectTile(std::function<void(Tile*)> callback, const Tiles& candidates) {
  toState<StateSelectTile>()->with(candidates, callback);
  if (candidates.empty()) callback(nullptr);
}

void PlayTouchManager::selectMultipleTiles(std::function<void(const Tiles&)> callback,
                                           const Tiles& candidates,
                                           const std::string& selectMessage) {
  auto pick = toState<StateSelectMultipleTiles>();
  if (candidates.empty())
    callback({});
  else
    pick->with(candidates, selectMessage, callback);
}

void PlayTouchManager::selectCell(std::function<void(GameBoardCell*)> callback, CellSelectFilter) {
  toState<StateSelectCell>()->with(std::move(callback));
}

void PlayTouchManager::selectSpell(std::function<void(Spell*)> callback,
                                   const std::vector<Spell*>& candidates) {
  toState<StateSelectSpell>()->with(candidates, std::move(callback));
}

void PlayTouchManager::catchAll(std::function<void()> callback) {
  toState<StateCatchAll>()->with(std::move(callback));
}

void PlayTouchManager::abortCatchAll() {
  if (state<StateCatchAll>()) toIdle();
}

static void tellOfLock(int turns) {
  const bool forGood = turns > Context::Get<RoundManager>()->roundsRemaining();
  ModalMessage::Sorry(
      forGood ? localized("Locked by a spell.\n\n It will be locked for the rest of the game")
              : localized("Locked by a spell.\n\nTurns until unlock: {0}", {turns}));
}

void PlayTouchManager::ShowLockedMessage(const SharedTile& view) {
  tellOfLock(view.tile()->turnsLockedRemaining());
}
void PlayTouchManager::ShowLockedMessage(const SharedSpell& view) {
  tellOfLock(view.spell().lockedForTurns);
}
