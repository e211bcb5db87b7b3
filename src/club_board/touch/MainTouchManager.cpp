/*
 * Turns the current touch into moves of tiles and of the board, through a state machine whose
 * active state reads the touch anew in each frame. Idle waits for a landing finger and passes it
 * to a press, which becomes a drag of a hand tile or of the board once the finger has moved. Both
 * drags end in idle. setActive() and setEnabled() choose the resting state and can force it in
 * mid-gesture, which is why the tile drag tidies up in exit(). Swipes between panels are stepped
 * beside the states.
 */
#include "club_board/touch/MainTouchManager.h"

#include <utility>

#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardCell.h"
#include "club_board/board/ClubBoardManager.h"
#include "club_board/board/ClubMediator.h"
#include "club_board/board/ClubTile.h"
#include "club_board/hand/ClubDropTarget.h"
#include "club_board/touch/ClubBoardMotor.h"
#include "club_board/views/SharedClubBoardCell.h"
#include "club_board/views/SharedClubBoardTiles.h"
#include "club_board/views/SharedClubTile.h"
#include "core/canvas/CameraFinder.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/SettingHelpers.h"
#include "core/machines/BaseTouchManager.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Collider.h"
#include "engine/ui/Input.h"
#include "presentation/sound/SoundPlayer.h"

class MainTouchManager::ParentState : public MonoState {
 protected:
  MainTouchManager& m() const { return *machine<MainTouchManager>(); }
  static ClubBoard& board() { return *ClubBoardManager::Board(); }
  const Touch* touch() const { return m().currentTouch().get(); }
  // A zero location stands for no pinch.
  bool pinching() const { return m().zoomLocation() != Vector(); }
  void zoom() const {
    if (m().zoomSpeed() != 0) board().motor->zoom(m().zoomSpeed());
  }
  static Vector inWorld(Vector screenPoint) {
    return CameraFinder::Main()->screenToWorld(screenPoint);
  }
};

class MainTouchManager::StateOutside : public ParentState {};
class MainTouchManager::StateDisabled : public ParentState {};

class MainTouchManager::StateIdle : public ParentState {
  void frame() override;
  void press();
  // The finger that stays after a pinch has not, though it is a touch of its own.
  bool hasJustLanded() const {
    const auto& fingers = Input::Fingers();
    // A mouse lists no fingers, so there the duration alone decides. With fingers, the phase tells
    // a new landing from the rest of a pinch, whose touch also starts at duration 0.
    return touch()->duration() == 0 && (fingers.empty() || fingers[0].phase == Finger::Began);
  }

  // Set while a pinch is seen and cleared by the next press; lets the remaining finger go on to
  // drag the board.
  bool _pinched = false;
};

// The board goes with the finger.
class MainTouchManager::StateDragCell : public ParentState {
  void enter(const Map&) override { begin(); }
  // Passes on the whole way since _startPos, not the step since the last frame. A setting of 10
  // gives a factor of 1, and 15 gives 1.5.
  void frame() override {
    if (!touch() || pinching()) {
      toState<StateIdle>();
      return;
    }
    zoom();
    // A zoom shifts the grid, so both the finger's start and the grid's start are taken anew;
    // otherwise the next pan would count from where the grid was before the zoom. A pinch has
    // already left this state above.
    if (m().zoomSpeed() != 0) begin();
    // The setting counts in tenths.
    board().motor->pan((inWorld(touch()->position()) - inWorld(_startPos)) *
                       SettingHelpers::settingFloat(Setting::ClubBoardPan) * 0.1f);
  }
  void begin() {
    _startPos = touch()->position();
    board().motor->lockMovement();
  }

  // In screen coordinates. Both ends are converted in the same frame, so a change of the camera
  // meanwhile does not count as a drag.
  Vector _startPos;
};

// Carries one tile of the hand. _tile stays set until release() empties it, and whoever calls that
// decides where the tile goes: letGo() after a normal lift, exit() in other cases.
class MainTouchManager::StateDragTile : public ParentState {
 public:
  void with(ClubTile& tile) {  // picks it up
    m()._swipe = {};           // a tile that is moved briskly is no swipe
    _tile = tile;
    Node& view = tile.sharedTile->node();
    // A tween still bringing the tile to its slot would pull against the finger.
    Tween::Stop(&view);
    view.setParent(Scene::Find("worldHolder"), Keep::World);
    view.setAngles({});
    view.setLayer(CameraFinder::OverlayLayer);
    SoundPlayer::PlaySound("sfxTilePickup");
    _dropTargets = {board().clubBoardDiscard, board().clubBoardGift};
    for (const auto& target : _dropTargets) target->toAvailable();
  }

 private:
  void frame() override {
    const bool holds = _tile && _tile->inHand;  // another device may have laid it meanwhile
    if (holds && touch()) {
      zoom();
      _tile->sharedTile->setMove(inWorld(touch()->position()));
      // The last target seen is kept, because letGo() runs when the touch is already gone and
      // nothing can be looked up under it.
      setTarget(targetUnderFinger());
      return;
    }
    // release() empties _tile before the state changes; otherwise exit() would send home a tile
    // that has just been laid, given or put into a slot.
    if (holds) letGo(release());
    toState<StateIdle>();
  }

  void exit() override {
    // A tile is still held here if the board was switched off in mid-drag, or if the tile left the
    // hand meanwhile and letGo() was skipped.
    if (_tile && _tile->sharedTile && !Scene::Ending()) release().sendHome();
    for (const auto& target : _dropTargets)
      if (target) target->toIdle();
  }

  ClubTile& release() {
    _tile->sharedTile->node().setLayer(0);
    return *std::exchange(_tile, nullptr);
  }

  // Of what lies there, a target beside the hand counts before a slot, the tray between the slots,
  // and a cell.
  Component* targetUnderFinger() const {
    const auto hits = m().raycastAll();
    // Searches all hits for one type, so that the kind of target decides and not the order of the
    // hits.
    auto first = [&]<class T>() -> Component* {
      for (const Physics::Meeting& hit : hits)
        if (T* found = hit.node->get<T>()) return found;
      return nullptr;
    };
    for (Component* target :
         {first.operator()<ClubDropTarget>(), first.operator()<SharedClubTileSlot>(),
          first.operator()<SharedClubBoardTiles>(), first.operator()<SharedClubBoardCell>()})
      if (target) return target;
    return nullptr;
  }

  template <class T>
  T* over() const {
    // With no target the cast gives null, so every over() test fails.
    return dynamic_cast<T*>(_target.get());
  }

  void setTarget(Component* target) {
    // What follows thus runs once per change of target, not in each frame. The tile keeps its last
    // scale over targets that set none.
    if (_target == target) return;
    if (auto* left = over<ClubDropTarget>()) left->toAvailable();
    if (auto* left = over<SharedClubBoardCell>()) left->disableDropZoneHighlight();
    // Calls for leaving need the old target and calls for entering the new one, so the assignment
    // stands between them.
    _target = target;
    if (auto* entered = over<ClubDropTarget>()) entered->toOver();
    if (auto* cell = over<SharedClubBoardCell>()) {
      _tile->sharedTile->matchScaleBoard();
      cell->enabledDropZoneHighlight();
    }
    if (auto* slot = over<SharedClubTileSlot>()) {
      _tile->sharedTile->matchScaleSlot();
      ClubMediator::MakeRoom(*_tile, *slot->slot);
    }
  }

  void letGo(ClubTile& tile) {
    if (over<SharedClubBoardDiscard>()) return askToDiscard(tile);
    if (over<SharedClubBoardGift>()) return board().doGift(tile);
    if (auto* cell = over<SharedClubBoardCell>(); cell && cell->cell)
      return ClubMediator::AssignTileToCell(tile, *cell->cell, TileAnimation::Normal, 0);
    // Over the tray, over nothing or over a view without a cell, the tile goes back to the slot
    // that getClosestSlot() picks.
    auto* slot = over<SharedClubTileSlot>();
    ClubMediator::AssignTileToSlot(tile, slot ? *slot->slot : board().slots->getClosestSlot(tile),
                                   TileAnimation::Normal, true);
  }

  // The tile has been released by now, so the answer to the dialog, and not exit(), decides
  // whether it is discarded or sent home.
  static void askToDiscard(ClubTile& tile) {
    auto discard = [&tile] {
      SoundPlayer::PlaySound("sfxTrashTile");
      tile.discard();
    };
    ModalConfirm::Make(localized("Are you sure you want to discard your {0} tile?", {tile.letter}),
                       {}, later(&tile, discard), later(&tile, [&tile] { tile.sendHome(); }));
  }

  Ref<ClubTile> _tile;
  Ref<Component> _target;
  std::vector<Ref<ClubDropTarget>> _dropTargets;
};

// Becomes a drag once the finger has moved. A tap on a locked tile asks who laid it.
class MainTouchManager::StatePress : public ParentState {
 public:
  void with(ClubTile& tile) { _tile = tile; }  // else it is a cell

 private:
  void frame() override {
    constexpr float dragFrom = 10;  // pixels
    if (pinching() || !touch()) {
      // Only a touch that ended without a pinch counts as a tap.
      if (!pinching() && _tile && !_tile->inHand) tellWhoLaid(_tile->userId);
      toState<StateIdle>();
    } else if (touch()->delta().length() > dragFrom) {
      if (_tile && _tile->inHand)
        toState<StateDragTile>()->with(*_tile);
      else
        toState<StateDragCell>();
    }
  }

  static void tellWhoLaid(int userId) {
    const std::string name = Game::Me->authority().get<User>(userId)->name();
    // A name of "0" counts as missing, just like an empty one.
    const bool isKnown = name != "0" && !name.empty();
    ModalMessage::Make(isKnown ? localized(Localization::TILE_PLAYED_WHO, {name})
                               : localized(Localization::PLAYED_FORMER_MEMBER));
  }

  Ref<ClubTile> _tile;
};

void MainTouchManager::StateIdle::frame() {
  // zoom() and press() use the board without a check. Zooming comes before the test for a touch,
  // since a mouse can zoom with no button down.
  if (!ClubBoardManager::Board()) return;
  zoom();
  if (pinching()) _pinched = true;
  if (!touch() || pinching()) return;
  if (hasJustLanded())
    press();
  else if (_pinched && m().raycast())  // not what began on a control
    toState<StateDragCell>();
}

void MainTouchManager::StateIdle::press() {
  _pinched = false;
  const Physics::Meeting hit = m().raycast();
  auto* view = hit ? hit.node->get<SharedClubTile>() : nullptr;
  // A busy tile starts no press, so for now it can be neither dragged nor asked about.
  if (view && !view->tile->busy) toState<StatePress>()->with(*view->tile);
  if (hit && hit.node->get<SharedClubBoardCell>()) toState<StatePress>();
}

void MainTouchManager::describe(Class<MainTouchManager>& c) {
  c.global("Locked", &MainTouchManager::Locked);
  c.states<StateOutside, StateDisabled, StateIdle, StatePress, StateDragTile, StateDragCell>();
}

void MainTouchManager::start() {
  // Puts the machine into a state before any event can come in.
  rest();
  if (auto manager = Context::Get<ClubBoardManager>())
    manager->updateInputAvailable.listen(this, [this](bool available) { setEnabled(available); });
  Game::OnBeforeSceneReload->listen(this, [this] { setActive(false); });
}

void MainTouchManager::setActive(bool active) {
  _active = active;
  rest();
}

void MainTouchManager::setEnabled(bool active) {
  _enabled = active;
  rest();
}

// Being shown counts before being enabled: _enabled may change while the board is away and takes
// effect when it returns.
void MainTouchManager::rest() {
  if (!_active)
    toState<StateOutside>();
  else if (_enabled)
    toState<StateIdle>();
  else
    toState<StateDisabled>();
}

void MainTouchManager::frame() {
  BaseTouchManager::frame();
  // A drag of a tile must not also turn the panel. In the other states, panning included, the
  // swipe goes on seeing the touch.
  if (!state<StateDragTile>() && !Locked) _swipe.step(currentTouch());
}
