/*
 * Holds the state of one card and decides whether it may be cast. cast() runs the checks of
 * mayCast() and hands over to the SpellImpact, whose end comes back through doneCasting(). The
 * casted flag is set apart from that, by flagCasted(), when the impact's doConsume call runs.
 */
#include "spells/casting/Spell.h"

#include <algorithm>
#include <utility>

#include "core/dialogs/ModalMessage.h"
#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "match/events/SocketQueue.h"
#include "match/players/Player.h"
#include "match/turns/LocalTurnManager.h"
#include "match_screen/touch/PlayTouchManager.h"
#include "presentation/sound/SoundPlayer.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/SpellImpact.h"
#include "spells/casting/SpellManager.h"
#include "spells/dialogs/ModalSpellInventory.h"

Spell::Spell(int typeId, Player* player, bool freebie, DrawReason drawReason)
    : typeId(typeId),
      player(player),
      freebie(freebie),
      drawReason(drawReason),
      type(TypeSelect::Select("spells", typeId)) {
  if (!player) return;
  // A lock of 2 is gone after its owner has ended two turns. The test keeps the count from falling
  // below zero.
  player->onTurnEnded.listen(this, [this] {
    if (isLocked()) lockForTurns(-1);
  });
}

// Defined here because the header only declares SpellImpact, and unique_ptr needs the whole type
// to delete it.
Spell::~Spell() = default;

// Room calls name a spell by this index, so the owner's list must keep its order.
int Spell::id() const {
  const auto& spells = player->spells();
  return int(std::ranges::find(spells, this) - spells.begin());
}

bool Spell::wasUsed() const { return casted || (_impact && _impact->hasActed()); }

void Spell::lockForTurns(int turns) {
  lockedForTurns += turns;
  onLockStatusChanged(lockedForTurns);
}

bool Spell::inspectable() const { return casted || player->isLocallyControlled(); }

bool Spell::hasInventory() const {
  // A paid card may have come back uncast at the end of a turn, and it needs no stock a second
  // time.
  if (freebie || player->who() != *Game::Me || (_impact && _impact->isPaid())) return true;
  return Game::Me->getRowSet("spells").getOrCreate(typeId)->getInt("amount") > 0;
}

bool Spell::hasEnoughTimeToCast() const {
  if (!player->isLocallyControlled()) return true;
  return Context::Get<LocalTurnManager>()->timeLeft() >= type->getInt("min_time_left");
}

SpellImpact* Spell::impact() {
  if (!std::exchange(_impactAskedFor, true)) _impact = SpellImpact::Make(*this);
  return _impact.get();
}

void Spell::cast() {
  if (!mayCast()) {
    if (visual) visual->moveToHome();
    return;
  }
  onCastingBegun();
  player->beginCasting();
  // mayCast() has made _impact and refused a null one. beginCasting() has to come first, since the
  // effect may end within apply() and call endCasting().
  _impact->apply([this] { doneCasting(); });
  const bool mine = player->isLocallyControlled();
  SoundPlayer::PlaySound(mine ? "sfxPlayerSpellPlayed" : "sfxOpponentSpellPlayed");
}

bool Spell::mayCast() {
  if (isLocked()) {
    if (visual) PlayTouchManager::ShowLockedMessage(*visual);
    return false;
  }
  if (player->isLocallyControlled()) {
    auto turn = Context::Get<LocalTurnManager>();
    if (!turn->isMyTurn()) {
      ModalMessage::Sorry(localized("You can only cast a spell on your turn"));
      return false;
    }
    if (turn->restrictTileMovement())
      return false;  // the submitted move names the tiles as they are now
    // A card chooses cells and tiles by what it sees,
    // and the one before it may be about to change that.
    if (Context::Get<SocketQueue>()->spellUnderWay()) return false;
  }
  if (!slot || casted || player->isCasting() || !hasEnoughTimeToCast()) return false;
  // consumed() turns true as soon as the card is spent here, while casted waits for the call to
  // return from the room.
  if (!impact() || _impact->consumed()) return false;
  if (!hasInventory()) {
    // The dialog gets cast() itself as its callback, so all checks run again after it; meanwhile
    // this attempt counts as refused and the card goes home.
    ModalSpellInventory::Make(*this, later(this, [this] { cast(); }));
    return false;
  }
  return true;
}

void Spell::doneCasting() { player->endCasting(); }

void Spell::flagCasted() {
  ++Context::Get<SpellManager>()->castedCount;
  player->spellUsed();
  casted = true;
}
