#pragma once
#include <memory>
#include <optional>

#include "core/machines/MonoStateMachine.h"
#include "engine/tween/Tween.h"

class SpriteRenderer;
class Template;
class Text;
class Tile;
struct Sprite;

// A letter tile. It shows what its model says, and flies to where the model holds it: its home.
class SharedTile : public MonoStateMachine {
  DESCRIBED(SharedTile, MonoStateMachine)
 public:
  enum class Glow { Off, Invalid, Valid, LightGlow, TurnStart };
  enum class TrailColor { Green, Red, Default };
  enum class LiftState { Normal, Lifted };
  static constexpr float TileSpeed = 30;  // of every flight and lift, in units per second

  class ParentStateGlow;
  class StateNoGlow;
  class StateLightGlow;
  class StateTurnGlow;
  class StateValidGlow;
  class StateInvalidGlow;

  static Ref<SharedTile> Make(Tile& tile);
  Tile* tile() const { return _tile.get(); }

  // Ends the flight before it. The sounds are those of a tile that is taken up and put down.
  void fastToHome(bool playEntrySound = false, bool playExitSound = true);
  void moveToHome();  // as it is dealt
  void slotWasMoved();
  void sendToGrave();
  void showInMiddle();  // face up over the board, until returnFromMiddle()
  void returnFromMiddle();
  bool inMiddle() const { return _inMiddle; }
  Tween setLift(LiftState state);
  void pickUp();  // ends its flights and lifts it: from here on a finger moves it

  bool revealed() const { return _revealed; }
  void setRevealed(bool revealed);
  Sequence forceReveal(bool withLift);
  Sequence forceHide(bool withLift);
  Sequence updateTurny(bool withLift);  // turns the side up that revealed() names

  void updateGlow(Glow glow);
  void startOfTurn();
  void setTrail(TrailColor color);
  void setCheckmark();  // shown while the tile is selected

  Sequence explode();
  Sequence popAnimation();
  Sequence blowDust();
  Sequence stomp(bool dance, bool slam);
  Sequence celebrate(float duration);
  void refuse();                                    // shakes its head
  Node* lockArt() const { return _lockArt.get(); }  // none: not locked

  void frame() override;

 private:
  void make(Tile& tile);
  void onPointValueChanged(int value);
  void onLetterChanged(char16_t letter);
  void onLockStatusChanged(int turns);
  void onPlayed() { setRevealed(true); }
  void showFace();
  void showLetter(bool shown);
  void showHeight();
  void leaveTrail();

  std::optional<Vector> home() const;  // in the space of its parent, which no shake disturbs
  void route(Sequence& flight, Vector home);
  void endArrival();
  Sequence jump(float up, float air, bool dance, float down, bool slam);

  float _BottomHomeApproxY = -6, _TopHomeApproxY = 7.1f;  // the heights of the racks
  Ref<SpriteRenderer> _validGlow, _invalidGlow, _turnGlow, _selected;
  Ref<MonoStateMachine> _glow;
  Ref<Text> _value, _letter;
  // From the outside to the inside, each moved by tweens of its own, so that no two of them fight:
  // the lifter raises it, the effect's rotator lets it tumble as it is dealt, the body grows in the
  // air, the rotator turns it over.
  Ref<Node> _lifter, _effectRotator, _body, _rotator;
  Ref<Node> _effectContainer;
  Ref<SpriteRenderer> _face, _shadow;
  std::shared_ptr<Sprite> _inRackFace, _laidFace, _lowerPlayerFace, _upperPlayerFace;
  std::shared_ptr<Template> _dustyMcDustface;

  Ref<Tile> _tile;
  bool _revealed = true, _inMiddle = false;
  bool _inAir = false, _trailing = true;
  Vector _lastPlace;
  Ref<Node> _trail, _lockArt;
  Tween _movement;  // home, or over the middle
  Tween _arrival;   // as it was dealt
};
