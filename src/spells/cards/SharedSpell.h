#pragma once
#include <memory>

#include "engine/scene/Component.h"
#include "engine/tween/Tween.h"

class Spell;
class SpriteRenderer;
struct Sprite;

// A card in the world, from the deal to the cast.
class SharedSpell : public Component {
  DESCRIBED(SharedSpell, Component)
 public:
  // From an opponent's cast until everybody has seen what it is.
  static constexpr float SecondsToSeeIt = 1;

  // The spell stays its owner's; one without a player must be kept by whoever made it.
  static Ref<SharedSpell> Make(Spell& spell);
  void make(Spell& spell);
  static std::shared_ptr<Sprite> GetTexture(int typeId);  // the face of such a card

  Spell& spell() const { return *_spell; }

  void turnFaceUp();
  void turnFaceDown();
  void turnToRest();  // its owner sees the face until it is cast, everybody else from then on
  void moveToHome();  // nothing unless the spell lies in a slot
  // The place is one of the table's, also while that shakes.
  Sequence flyTo(Vector place, Vector angles = {}, Vector scale = {1, 1, 1});
  void moveToHomeGrand();
  void wasCasted();  // whirls off; an opponent's card first shows its face
  void sendToGrave();
  Node* lockArt() const { return _lockedArt.get(); }  // none: not locked
  bool leaving() const;  // it whirls off after its cast or is discarded, and no finger can catch it

  void frame() override;

 private:
  Vector restingSide() const;
  Node* home() const;           // its slot
  Vector restingPlace() const;  // over that, in the space of the table, which no shake disturbs
  void toSpawn();
  void showLock(int turns);

  Ref<Spell> _spell;
  Ref<Node> _flipper, _inventoryAlert, _lockHolder, _lockedArt;
  Ref<SpriteRenderer> _face;
  Tween _castSeq;  // or the grand entrance, which a quick player cuts short
};
