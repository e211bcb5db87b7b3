/*
 * Lets the player mark tiles of an overfull hand and sends the marked ids to the server in one
 * request. Make opens the dialog and fills it with a chicklet for each tile owned; a tap flips the
 * chicklet's state and has the dialog count again. The states of the chicklets are the only record
 * of the choice, read afresh by selectedIds both for the button and for the request.
 */
#include "club_board/hand/ModalTileResolver.h"

#include "base/Json.h"
#include "base/Numbers.h"
#include "club_board/board/ClubBoardSlots.h"
#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/Text.h"
#include "server/commands/Server.h"

void ChickletClubTileResolve::describe(Class<ChickletClubTileResolve>& c) {
  c.operation("tapTile", &ChickletClubTileResolve::tapTile)
      .states<StateSelected, StateUnselected>();
}

Held<TieInDataSource> ChickletClubTileResolve::process(Held<TieInDataSource> source) {
  // A chicklet that is given data starts unselected, whatever it was before.
  toState<StateUnselected>();
  _id = source->getInt("id");
  // The letter and its value come from the type table by id and are added to the source before it
  // is handed back.
  auto letter = TypeSelect::Select("letter_tiles", _id);
  source->set("letter", letter->getString("letter"))
      .set("value", Numbers::Grouped(letter->getInt("value")));
  return source;
}

void ChickletClubTileResolve::tapTile() {
  if (selected())
    toState<StateUnselected>();
  else
    toState<StateSelected>();
  // The state must have changed by now, because the dialog counts the selected chicklets in this
  // call.
  node().above<ModalTileResolver>()->onTileSeleted();
}

void ModalTileResolver::describe(Class<ModalTileResolver>& c) {
  c.field("_tiles", &ModalTileResolver::_tiles)
      .field("_confirmButton", &ModalTileResolver::_confirmButton);
  c.field("_displayText", &ModalTileResolver::_displayText)
      .operation("tapConfirm", &ModalTileResolver::tapConfirm);
}

Ref<ModalTileResolver> ModalTileResolver::Make(Action callback) {
  auto dialog = openDialog<ModalTileResolver>("modal/modalTileResolver");
  dialog->make(std::move(callback));
  return dialog;
}

void ModalTileResolver::make(Action callback) {
  _callback = std::move(callback);
  // With 12 tiles in hand and a maximum of 10, the player must mark 2.
  _targetCount = ClubBoardSlots::HandTotal() - ClubBoardSlots::HandMaximum();
  _confirmButton->setInteractable(false);
  for (const auto& row : Game::Me->getRowSet("letter_tiles").toList())
    for (int unit = 0; unit < row->getInt("amount"); ++unit)
      _chicklets.push_back(_tiles->addDefaultChicklet(std::make_shared<TieInDataSource>(row))
                               ->get<ChickletClubTileResolve>());
  _displayText->setText(localized("Please select {0} tiles to discard.", {_targetCount}));
}

List ModalTileResolver::selectedIds() const {
  List ids;
  for (const auto& chicklet : _chicklets)
    if (chicklet->selected()) ids.push_back(chicklet->id());
  return ids;
}

void ModalTileResolver::onTileSeleted() {
  // The number must match exactly: with a target of 2, neither one nor three marked tiles will do.
  // Taps still work while the request is under way, and _sent keeps them from enabling the button
  // again.
  _confirmButton->setInteractable(!_sent && int(selectedIds().size()) == _targetCount);
}

// A refusal needs no words: the player has answered on his other device, and while there are still
// too many tiles, the main screen asks again.
void ModalTileResolver::tapConfirm() {
  _sent = true;
  _confirmButton->setInteractable(false);
  Server::ClubTileDiscard(Json::Write(selectedIds()), later(this, [this](const auto&) {
                            close();
                            if (_callback) _callback();
                          }));
}
