/*
 * Shows one spell of the collection and derives its state from the row: unlocked, locked with
 * copies held, or undiscovered. Touches become short or long taps, which the current state
 * answers. Inspecting lends the card's node to the dialog and fetches it back on close, after
 * which the state is derived anew. The heart is a state machine of its own, which follows the row
 * except while requests are unanswered.
 */
#include "spells/collection/ChickletSpell.h"

#include "base/Clock.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeRow.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Input.h"
#include "engine/ui/Text.h"
#include "engine/ui/TouchEvent.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/Server.h"
#include "spells/collection/ModalSpellInteract.h"

// --- States ---

struct ChickletSpell::ParentState : MonoState {
  // Taps do nothing unless a state overrides them, so an item that is unlocking or being inspected
  // ignores them.
  virtual void shortTap() {}
  virtual void longTap() {}
  ChickletSpell& m() const { return *machine<ChickletSpell>(); }
};

struct ChickletSpell::StateInteracting : ParentState {
  void enter(const Map&) override {
    ChickletSpell& item = m();
    Tween::Stop(item._spell);  // it may still be on its way home
    // Registered before the dialog is made, because the dialog looks the card up while it is being
    // built.
    ABAnimation::PRegister("puCard", item._spell);
    TransformExtensions::SetCanvasLayer(*item._spell, CanvasManager::Layer::TopMost, true);
    ModalSpellInteract::Make(item._typeId)->onClose.listen(this, [this] { m().bringArtHome(); });
    slideHeart(-140);
    // The count and the heart depend on the inspecting state, so they are worked out again on
    // entering it.
    item.rowChanged();
    if (!item._row->getBool("seen") && item._row->getBool("unlocked"))
      SoundPlayer::PlaySound("sfxSpellInspect");
  }
  void exit() override { slideHeart(0); }
  void slideHeart(float x) {
    if (auto item = machine<ChickletSpell>(); item && item->_hearthMachine)
      Tween::LocalMoveX(item->_hearthMachine->node(), x, 0.15f).ease(Ease::Linear);
  }
};

struct ChickletSpell::StateUndiscovered : ParentState {
  void shortTap() override { toState<StateInteracting>(); }
};

struct ChickletSpell::StateUnlocked : ParentState {
  void shortTap() override { toState<StateInteracting>(); }
  void longTap() override { m().toggleFavourite(); }
};

// Until the chains have faded and the server has answered.
struct ChickletSpell::StateUnlocking : ParentState {
  void enter(const Map&) override {
    auto ended = later(this, [this](const auto&...) {
      // The reply and the fade may end in either order: the first takes the count from 2 to 1, the
      // second to 0, and only then is the row read again.
      if (--_threads == 0) m().detectState();
    });
    Server::SpellUnlocked(m()._typeId, ended);
    Tween::Fade(m()._lockAndChains, 0, 1).then(ended);
  }
  int _threads = 2;
};

// --- The row ---

void ChickletSpell::describe(Class<ChickletSpell>& c) {
  c.field("_sprite", &ChickletSpell::_sprite).field("_spell", &ChickletSpell::_spell);
  c.field("_spellContainer", &ChickletSpell::_spellContainer)
      .field("_lockAndChains", &ChickletSpell::_lockAndChains);
  c.field("_amount", &ChickletSpell::_amount).field("_new", &ChickletSpell::_new);
  c.field("_countArea", &ChickletSpell::_countArea).field("_isDealt", &ChickletSpell::_isDealt);
  c.field("_hearthMachine", &ChickletSpell::_hearthMachine)
      .operation("tapHeart", &ChickletSpell::tapHeart);
  c.states<StateUndiscovered, StateUnlocking, StateUnlocked, StateInteracting>();
}

// Not bound in the template: the heart travels with the card, out from under its item.
void ChickletSpell::create() {
  MonoChicklet::create();
  for (Button* heart : _hearthMachine->node().allBelow<Button>())
    heart->clicked.listen(this, [this] { tapHeart(); });
}

Held<TieInDataSource> ChickletSpell::process(Held<TieInDataSource> source) {
  _typeId = source->type()->id();
  _row = Game::Me->getRowSet("spells").getOrCreate(_typeId);
  _rowChanged = _row->onUpdate.add(this, [this](OstrandRow&) { rowChanged(); });
  detectState();
  return source;
}

void ChickletSpell::detectState() {
  const bool unlocked = _row->getBool("unlocked");
  _lockAndChains->node().show(!unlocked && !_isDealt);
  // Undoes an earlier fade. It has to come before the state change, since StateUnlocking starts
  // fading as it is entered.
  _lockAndChains->alpha = 1;
  if (unlocked)
    toState<StateUnlocked>();
  else if (_row->getInt("amount") != 0)
    toState<StateUnlocking>();
  else
    toState<StateUndiscovered>();
  // Both read the current state, so they come after the change. The row goes first because refresh
  // also looks at the heart that it sets.
  rowChanged();
  refresh();
}

void ChickletSpell::rowChanged() {
  _amount->setText("x" + std::to_string(_row->getInt("amount")));
  _countArea->show((!_isDealt || state<StateInteracting>()) && _row->getBool("unlocked"));
  updateDimmer();
  followHeart();
  // Only an undiscovered item starts unlocking from here. One being inspected waits for
  // detectState when its dialog closes.
  if (state<StateUndiscovered>() && _row->getInt("amount") > 0) toState<StateUnlocking>();
}

void ChickletSpell::updateDimmer() {
  const bool isLocked = !_row->getBool("unlocked") && !_isDealt;
  // Locked is darkest at 0.3, unlocked without copies is 0.6, and full colour needs at least one
  // copy. A dealt card is never treated as locked.
  const float grey = isLocked ? 0.3f : _row->getInt("amount") == 0 ? 0.6f : 1;
  Tween::Stop(_sprite);
  Tween::Colour(_sprite, {grey, grey, grey, 1}, 0.25f);
}

void ChickletSpell::refresh() {
  _new->show((state<StateUnlocked>() || _isDealt) && !_row->getBool("seen") &&
             !_hearthMachine->state<StateHeartOn>());
}

Ref<Node> ChickletSpell::ownedCard() const {
  // Also null during inspection, when the card is away from the list.
  return state<StateUnlocked>() && _row->getInt("amount") > 0 ? &_sprite->node() : nullptr;
}

void ChickletSpell::bringArtHome() {
  Tween::Move(_spell, _spellContainer->worldPosition(), 0.3f).then(later(this, [this] {
    _spell->setParent(_spellContainer.get());
    _spell->setPosition({});
    _spell->setScale(1);
  }));
  // Does not wait for the flight, so the item can be tapped again while its card is still
  // travelling.
  detectState();
}

// --- The heart ---

void ChickletSpell::toggleFavourite() {
  const bool wanted = !_hearthMachine->state<StateHeartOn>();
  // This row is left out because the heart may be ahead of it. With a limit of 3 and three
  // favourites on record, one of them just switched off here but not yet answered, the others make
  // 2 and it may be switched on again.
  const float others = Game::Me->getRowSet("spells").sum("favourite") - _row->getFloat("favourite");
  if (wanted && others >= SettingHelpers::settingFloat(Setting::FavouriteSpellsMax)) {
    ModalMessage::Sorry(localized("You've reach the maximum number of favorite spells!"));
    return;
  }
  SoundPlayer::PlaySound(wanted ? "sfxFavouriteSpells" : "sfxPlayerSpellPlayed");
  // After two quick taps the count is 2. The first reply leaves 1 and the heart stays as wished;
  // the second leaves 0 and the heart takes the row's value, which also reverts a refused wish.
  ++_heartRequests;
  auto answered = later(this, [this](const auto&) {
    --_heartRequests;
    followHeart();
  });
  if (wanted)
    Server::SpellFavourite(_typeId, answered);
  else
    Server::SpellUnfavourite(_typeId, answered);
  showHeart(wanted);
}

void ChickletSpell::followHeart() {
  if (_heartRequests == 0) showHeart(_row->getBool("favourite"));
}

void ChickletSpell::showHeart(bool favourite) {
  if (favourite) {
    _hearthMachine->toState<StateHeartOn>();
    // The "new" marker and a lit heart are not shown together; refresh keeps to the same rule.
    _new->hide();
  } else if (state<StateInteracting>() && _row->getBool("unlocked")) {
    _hearthMachine->toState<StateHeartOff>();
  } else {
    // An empty heart is offered only while an unlocked spell is inspected, the one place where
    // tapping it toggles the favourite.
    _hearthMachine->toState<StateHeartHidden>();
  }
}

void ChickletSpell::tapHeart() {
  state<StateInteracting>() ? toggleFavourite() : state<ParentState>()->shortTap();
}

// --- Taps ---

bool ChickletSpell::touch(const TouchEvent& event) {
  if (event.kind == TouchEvent::Down) {
    _down = true;
    _wasLongTap = false;
    _downTime = Clock::App().real;
  }
  if (event.kind == TouchEvent::Up) _down = false;
  // The click that ends a long press is dropped, or the item would open right after its favourite
  // was toggled.
  if (event.kind == TouchEvent::Click && !_wasLongTap) {
    state<ParentState>()->shortTap();
    Input::Tapped();
  }
  return event.kind == TouchEvent::Down || event.kind == TouchEvent::Up ||
         event.kind == TouchEvent::Click;
}

void ChickletSpell::frame() {
  MonoChicklet::frame();
  if (!_down || Clock::App().real - _downTime < 0.5) return;
  // Ends the press so that the long tap fires once: pressed at 10.0 seconds, it fires in the first
  // frame from 10.5 on, however long the finger stays.
  _down = false;
  _wasLongTap = true;
  state<ParentState>()->longTap();
}

void ChickletSpell::destroyed() {
  MonoChicklet::destroyed();
  destroy(_spell);  // it may be away
}
