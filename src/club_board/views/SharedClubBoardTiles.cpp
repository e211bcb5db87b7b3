/*
 * Lays out the tray of the hand in the world and keeps it under the markers of the club panel,
 * which belongs to the UI camera. init() connects it to a main screen, animateIn() fits it to the
 * panel, and show() and hide() slide its parent, so that placing and sliding do not disturb each
 * other.
 */
#include "club_board/views/SharedClubBoardTiles.h"

#include <algorithm>

#include "club_board/board/ClubBoardSlots.h"
#include "club_board/hand/ClubDropTarget.h"
#include "club_board/hand/ClubTileConverter.h"
#include "club_board/hand/ClubTileShuffle.h"
#include "club_board/panel/SharedPanelClub.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CameraFinder.h"
#include "core/helpers/SceneHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Text.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/SharedMainNavigator.h"

void SharedClubTileSlot::describe(Class<SharedClubTileSlot>&) {}

Ref<SharedClubTileSlot> SharedClubTileSlot::Make() {
  return FactoryHelpers::create<SharedClubTileSlot>("shared/sharedClubTileSlot");
}

void SharedClubBoardTiles::describe(Class<SharedClubBoardTiles>& c) {
  using T = SharedClubBoardTiles;
  c.field("_slotHolder", &T::_slotHolder)
      .field("_span", &T::_span)
      .field("_convertor", &T::_convertor);
  c.field("_discard", &T::_discard).field("_gift", &T::_gift).field("_shuffle", &T::_shuffle);
  c.field("_whileEmpty", &T::_whileEmpty).field("_whyEmpty", &T::_whyEmpty);
}

Ref<SharedClubBoardTiles> SharedClubBoardTiles::Make(ClubBoardSlots& slots) {
  auto tray = FactoryHelpers::create<SharedClubBoardTiles>("shared/sharedClubBoardTiles");
  // A plain pointer: the tray does not own the slots, and they must outlive its use in
  // tapShuffle().
  tray->_slots = &slots;
  return tray;
}

void SharedClubBoardTiles::addSharedSlots(std::deque<ClubTileSlot>& slots) {
  // Seven slots give 6.2 / 6, about 1.03, and run from -3.1 to 3.1. The minimum of 2 keeps a
  // single slot from dividing by zero; it then sits at -3.1.
  const float gap = _span / float(std::max<size_t>(slots.size(), 2) - 1);
  for (size_t i = 0; i < slots.size(); ++i) {
    auto view = slots[i].sharedSlot = SharedClubTileSlot::Make();
    view->slot = slots[i];
    view->node().setParent(_slotHolder.get());
    view->node().setPosition({gap * float(i) - _span / 2, 0, 0});
  }
}

void SharedClubBoardTiles::init() {
  _discard->init();
  _gift->init();
  _convertor->init();
  _shuffle->init();
  // init() runs for each main screen, so the listeners must not outlast the screen they were made
  // for.
  Node* screen = Game::Context().get();  // the listening ends with it
  const Action update = later(this, [this] { showWhetherEmpty(); });
  for (const char* rows : {"letter_tiles", "currencies"})
    Game::Me->getRowSet(rows).OnFrameAfterChange.listen(screen, update);
  // Changes are only heard from now on, so the present state is shown once by hand.
  update();
}

// An empty hand says what to do, and what cannot be used without tiles is grey.
void SharedClubBoardTiles::showWhetherEmpty() {
  const bool empty = ClubBoardSlots::HandTotal() == 0;
  for (const auto& view : _whileEmpty) view->show(empty);
  _whyEmpty->setText(localized(ClubTileConverter::Tokens() > 0 ? "Draw letters to lay a word"
                                                               : "You have no letters left"));
}

void SharedClubBoardTiles::animateIn() {
  constexpr float designedFor = 1920.0f / 22;  // reference units per unit of the world
  auto panel = MainUserInterface::Navigator()->clubPanel();
  if (!panel) return;
  const Vector shift = node().parent()->position();  // while it is hidden
  auto place = [&](Node& thing, const Node& marker) {
    const Vector at = SceneHelpers::PositionCameraRelative(
        panel->atRest(marker), *CameraFinder::UI(), *CameraFinder::Main());
    thing.setWorldPosition(shift + Vector{at.x, at.y, 0});
  };
  // The tray is scaled and placed first, because doing so later would carry along whatever hangs
  // under it. The shift makes up for a parent that is slid away: with the parent at y -8, a marker
  // at -3 gives -11, which is -3 again once the parent is back at 0.
  node().setScale(designedFor * panel->node().worldScale().y);
  place(node(), *panel->tileSlotsLocation());
  place(_gift->node(), *panel->giftLocation());
  place(_discard->node(), *panel->trashLocation());
  place(_convertor->node(), *panel->convertorLocation());
}

void SharedClubBoardTiles::show() { slide(false); }
void SharedClubBoardTiles::hide() { slide(true); }

// Its holder moves, so that the tray can be placed anew at any time.
void SharedClubBoardTiles::slide(bool away) {
  // A show() soon after a hide() must not leave two tweens pulling at the same node.
  Tween::Stop(node().parent());
  Tween::LocalMoveY(node().parent(), away ? -8 : 0, 0.75f).ease(Ease::Linear);
}

void SharedClubBoardTiles::tapShuffle() { _slots->tapShuffle(); }
