#pragma once
#include "club_board/board/ClubTile.h"
#include "core/machines/MonoStateMachine.h"

class SpriteRenderer;
class Text;

// What plays around a tile: each state shows the effect of its name.
class ClubTileEffectMachine : public MonoStateMachine {
  DESCRIBED(ClubTileEffectMachine, MonoStateMachine)
 public:
  class StateIdle : public MonoState {};
  class StateMoving : public MonoState {};
  class StateInvalid : public MonoState {};
  class StateValid : public MonoState {};
};

class SharedClubTile : public Component {
  DESCRIBED(SharedClubTile, Component)
 public:
  enum class Glow { None, Valid, Subtle /* a locked tile in a valid word */, Invalid };

  static Ref<SharedClubTile> Make(ClubTile& tile, ClubBoard& board);

  Ref<ClubTile> tile;

  Glow glow() const { return _glow; }
  void glow(Glow glow);

  void moveToSlot(const Component& slot, TileAnimation anim, bool playSound);
  void moveToCell(const Component& cell, TileAnimation anim, float animationDelay);
  void setMove(Vector pos);  // lifted, at that place of the world
  void matchScaleSlot();     // while it is dragged
  void matchScaleBoard();
  void discard() { destroy(node()); }

 private:
  void updateHand();
  void updateEffects();
  void hangUnder(const Component& holder);
  void moveToSlotCreation();
  void moveToCellSpecial(float delay);
  void land();

  Ref<SpriteRenderer> _validGlow, _invalidGlow, _dimmer;
  Ref<ClubTileEffectMachine> _effectsMachine;
  Ref<Text> _letter, _value;
  Ref<Node> _tileObj, _starObj;
  std::vector<Ref<Node>> _ripples;
  float _dimmerOrigin = 0;
  Glow _glow = Glow::None;
  Ref<ClubBoard> _board;
};
