/*
 * Shows one spell as a card in the scene and moves it between spawn, slot and grave. make() links
 * card and spell to each other and comes before the other methods, which read _spell. Resting side
 * and place are worked out from the spell's current slot, owner and casted flag, so that state has
 * to change before a movement to rest is built. The grand entrance and the cast share _castSeq, so
 * one handle can stop either of them.
 */
#include "spells/cards/SharedSpell.h"

#include "core/assets/FactoryHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/ui/SpriteRenderer.h"
#include "match/players/Player.h"
#include "match_screen/assembly/SharedBackground.h"
#include "spells/cards/SharedSpellPlayed.h"
#include "spells/cards/SharedSpellSlot.h"
#include "spells/casting/Spell.h"
#include "spells/casting/SpellSlot.h"

// Angles of _flipper alone. The node around it has its own rotation, so a card can turn over while
// it flies.
static constexpr Vector faceUp{0, 180, 0}, faceDown{0, 0, 0};
static constexpr Vector aboveSlot{0, 0.2f, 0};

void SharedSpell::describe(Class<SharedSpell>& c) {
  c.field("_flipper", &SharedSpell::_flipper).field("_face", &SharedSpell::_face);
  c.field("_inventoryAlert", &SharedSpell::_inventoryAlert)
      .field("_lockHolder", &SharedSpell::_lockHolder);
}

Ref<SharedSpell> SharedSpell::Make(Spell& spell) {
  auto card = FactoryHelpers::create<SharedSpell>("shared/sharedSpell");
  card->make(spell);
  return card;
}

void SharedSpell::make(Spell& spell) {
  _spell = spell;
  spell.visual = this;
  _face->setSprite(GetTexture(spell.typeId));
  _flipper->setAngles(restingSide());
  showLock(spell.lockedForTurns);
  spell.onLockStatusChanged.listen(this, [this](int turns) { showLock(turns); });
  // A spell without a player stops here, with its face and lock set but no place on the table and
  // no stock alert.
  if (!spell.player) return;

  // restingPlace() answers in the space of this parent, so the card needs it before it can move
  // home.
  node().setParent(Scene::First<SharedBackground>()->worldHolder());
  toSpawn();
  node().show(spell.slot);
  // hasInventory() is also true for freebies and for cards that are not the user's, so the alert
  // is left to the user's own uncast cards with none in stock.
  if (spell.casted || spell.hasInventory()) return;
  _inventoryAlert->show();
  Game::Me->getRowSet("spells")
      .getOrCreate(spell.typeId)
      ->onUpdate.listen(this, [this](OstrandRow& row) {
        if (row.getInt("amount") > 0) _inventoryAlert->hide();
      });
}

std::shared_ptr<Sprite> SharedSpell::GetTexture(int typeId) {
  auto type = TypeSelect::Select("spells", typeId);
  return type ? type->getSprite("sprite") : nullptr;
}

// An own card gives true != false before its cast, so face up, and true != true after it, so face
// down. For an opponent's card both results are reversed. A card without a player counts as one's
// own.
Vector SharedSpell::restingSide() const {
  bool mine = !_spell->player || _spell->player->isLocallyControlled();
  return mine != _spell->casted ? faceUp : faceDown;
}

// Null while the spell has no slot or the slot has no visual. restingPlace() uses the result
// unchecked, so its callers ask home() first.
Node* SharedSpell::home() const {
  return _spell->slot && _spell->slot->visual ? &_spell->slot->visual->node() : nullptr;
}

Vector SharedSpell::restingPlace() const {
  return node().parent()->toLocal(home()->toWorld(aboveSlot));
}

void SharedSpell::toSpawn() {
  if (Node* spawn = Scene::Find(_spell->player->playerId() == 1 ? "myCardSpawn" : "theirCardSpawn"))
    node().setWorldPosition(spawn->worldPosition());
}

// The art stays while turns are left, so a lock that grows from 2 to 3 turns gets no second one.
// At 0 the member is emptied, and a later lock makes new art.
void SharedSpell::showLock(int turns) {
  if (turns <= 0) return destroy(std::exchange(_lockedArt, nullptr));
  if (_lockedArt) return;
  _lockedArt = FactoryHelpers::create("3D/spellLock");
  _lockedArt->setParent(_lockHolder.get());
}

// The opponent's cards lie flattened; a lock on them is not.
void SharedSpell::frame() {
  Vector scale = node().scale();
  // Undoes the flattening: with a card scale of x 1 and y 0.5 the holder gets y 2, and 0.5 * 2 is
  // 1 again. The test for y above 0 keeps the division valid.
  if (_lockedArt && scale.y > 0) _lockHolder->setScale({1, scale.x / scale.y, 1});
}

void SharedSpell::turnFaceUp() { Tween::Turn(_flipper, faceUp, 0.1f).ease(Ease::InCirc); }
void SharedSpell::turnFaceDown() { Tween::Turn(_flipper, faceDown, 0.1f).ease(Ease::InCirc); }
void SharedSpell::turnToRest() { Tween::Turn(_flipper, restingSide(), 0.1f).ease(Ease::InCirc); }

void SharedSpell::moveToHome() {
  if (Node* slot = home()) flyTo(restingPlace(), slot->worldAngles(), slot->worldScale());
}

Sequence SharedSpell::flyTo(Vector place, Vector angles, Vector scale) {
  return Sequence()
      .append(Tween::LocalMove(node(), place, 0.25f))
      .join(Tween::Turn(node(), angles, 0.25f))
      .join(Tween::Scale(node(), scale, 0.25f));
}

void SharedSpell::moveToHomeGrand() {
  Node* slot = home();
  if (!slot) return;
  node().setWorldPosition({0, 15, 0});
  // append() starts a new step and join() runs beside it, so the three steps take 1 + 1 + 1.5 =
  // 3.5 seconds. The resting place is computed now, so a slot that moves meanwhile is not
  // followed.
  _castSeq = Sequence()
                 .append(Tween::Move(node(), {0, 1, -6}, 1))
                 .join(Tween::Scale(node(), 1.5f, 1).ease(Ease::InOutBack))
                 .append(Tween::Turn(node(), {0, 720, 0}, 1, Spin::Add))
                 .join(Tween::LocalMove(node(), {0, 2, -6}, 1))
                 .append(Tween::Scale(node(), 1, 1.5f).ease(Ease::InOutBack))
                 .join(Tween::LocalMove(node(), restingPlace(), 1.5f))
                 .join(Tween::Turn(node(), slot->worldAngles(), 1.5f));
}

// The steps are written at a third of the speed at which they run.
void SharedSpell::wasCasted() {
  constexpr float rate = 3;
  // A grand entrance that still runs would pull at the same node.
  _castSeq.stop();
  Sequence cast;
  if (!_spell->player->isLocallyControlled()) {
    // Rise and approach take 0.25 + 0.75 = 1, and the wait adds 1 * 3 - 1 = 2. These 3 units last
    // one second at rate 3, which is SecondsToSeeIt, the time that SpellImpact::show() holds back
    // the effects.
    constexpr float rise = 0.25f, approach = 0.75f;
    cast.append(Tween::MoveY(node(), 2, rise).by())
        .append(Tween::Move(node(), {0, 1, -2}, approach).ease(Ease::OutQuad))
        .join(Tween::Turn(node(), {}, approach))
        .join(Tween::Scale(node(), 1.5f, approach).ease(Ease::OutBack))
        .join(Tween::Turn(_flipper, faceUp, approach))
        .wait(SecondsToSeeIt * rate - rise - approach);
  }
  // restingSide() below is read while this is built, so the spell must be flagged as cast already.
  // The card spins up out of view, jumps to its spawn as the banner appears, and then flies home
  // or hides if its slot is gone.
  cast.append(Tween::Turn(_flipper, {0, 1800, 0}, 2, Spin::Add).ease(Ease::InCirc))
      .join(Tween::MoveZ(node(), -1, 0.1f))
      .join(Tween::MoveX(node(), 0, 1))
      .join(Tween::MoveY(node(), 0, 1))
      .join(Tween::Turn(node(), {}, 1))
      .join(Tween::Scale(node(), 1, 1))
      .append(Tween::Turn(_flipper, {0, 5400, 0}, 0.7f, Spin::Add).ease(Ease::Linear))
      .join(Tween::MoveY(node(), 50, 0.6f).ease(Ease::InBack))
      .call(later(this,
                  [this] {
                    SharedSpellPlayed::Make(*_spell);
                    toSpawn();
                  }))
      .append(Tween::Turn(_flipper, restingSide(), 2).ease(Ease::InCirc))
      .call(later(this, [this] { _spell->slot ? moveToHome() : node().hide(); }));
  _castSeq = cast.rate(rate);
}

bool SharedSpell::leaving() const {
  // _castSeq may also be the grand entrance, in which the card is arriving, so casted is asked as
  // well.
  return !_spell->slot || (_spell->casted && _castSeq.running());
}

void SharedSpell::sendToGrave() {
  // Otherwise the last step of a running cast could send the card back to its slot.
  _castSeq.stop();
  Tween::Move(node(), Scene::Find("tileSpawn")->worldPosition(), 0.5f).then([this] {
    node().hide();
  });
}
