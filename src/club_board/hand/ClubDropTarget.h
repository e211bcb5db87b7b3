#pragma once
#include "core/machines/MonoStateMachine.h"

class Collider;
class Particles;
class SpriteRenderer;

// Something beside the hand that opens for a dragged tile. Tapped, it says what it is for.
class ClubDropTarget : public MonoStateMachine {
  DESCRIBED(ClubDropTarget, MonoStateMachine)
 public:
  class StateIdle;
  class StateAvailable;  // a tile is being dragged
  class StateOver;

  void init();
  void toIdle();
  void toAvailable();
  void toOver();

  bool touch(const TouchEvent& event) override;

 protected:
  void playEmitters();

 private:
  void look(float closed, float open);

  Ref<SpriteRenderer> _closedSprite, _openSprite, _openTopSprite;
  Ref<Collider> _collider;
  std::vector<Ref<Particles>> _emitters;
  float _lidDown = 0, _lidUp = 0;  // where the lid is while it is closed and open
  std::string _explanation;        // in English
};

class SharedClubBoardDiscard : public ClubDropTarget {
  DESCRIBED(SharedClubBoardDiscard, ClubDropTarget)
 public:
  static Ref<SharedClubBoardDiscard> Make();
  void onDiscard() { playEmitters(); }
};

class SharedClubBoardGift : public ClubDropTarget {
  DESCRIBED(SharedClubBoardGift, ClubDropTarget)
 public:
  static Ref<SharedClubBoardGift> Make();
  void doGift() { playEmitters(); }
};
