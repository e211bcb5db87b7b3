/*
 * Shows a piece that the player holds more than once and lets him give a copy to a friend. process
 * binds the row, draws the piece and sets the counter; later figures are read from _row again. A
 * tap leads through a confirmation and the choice of a friend to giveTo, which asks the server
 * and, once the reply is there, either counts anew or takes the chicklet away.
 */
#include "economy/puzzles/ChickletPuzzlePieceExtra.h"

#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/lists/MonoTray.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "economy/puzzles/ModalPuzzle.h"
#include "economy/puzzles/SharedPuzzlePiece.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "server/commands/ServerBase.h"
#include "server/socket/SocketManager.h"
#include "social/friends/ModalFriends.h"
#include "social/people/Refusal.h"

using ExtraPiece = ChickletPuzzlePieceExtra;

void ExtraPiece::describe(Class<ExtraPiece>& c) {
  c.field("title", &ExtraPiece::_title)
      .field("text", &ExtraPiece::_text)
      .field("holder", &ExtraPiece::_holder);
  c.operation("tapMe", &ExtraPiece::tapMe).states<StateEmpty, StateNormal>();
}

Held<TieInDataSource> ExtraPiece::process(Held<TieInDataSource> d) {
  _row = d->ostrandRow();
  auto art = SharedPuzzlePiece::Make(_row->getInt("collection_type"), index(), *_holder, 300);
  // Tilted, like something that lies about.
  art->node().setAngles({0, 0, 45});
  // The name shows only inside the puzzle dialog. giveTo takes the name of the gift from this
  // title, which works because tapMe does nothing elsewhere.
  const bool named = node().above<ModalPuzzle>();
  _title->setText(named ? art->coordinates() : "");
  if (!named) _holder->setAnchored({0, 4});  // in the middle of its card
  updateCounter();
  showPeice();
  return d;
}

int ExtraPiece::index() const { return _row->getInt("generic_index"); }

// The first copy lies in the picture.
void ExtraPiece::updateCounter() { count(_row->getInt("amount") - 1); }

// Leaves out one copy more than updateCounter: an amount of 4 shows "x2" instead of "x3", and an
// amount of 2 leaves no extra, hence StateEmpty. Call it after process, which ends with the full
// count and StateNormal.
void ExtraPiece::withholdOne() {
  const int extras = _row->getInt("amount") - 2;
  count(extras);
  if (extras < 1) toState<StateEmpty>();
}

void ExtraPiece::count(int extras) {
  _text->setText("x" + std::to_string(extras));
  // The parent is hidden along with the text, so a single extra bears no "x1".
  _text->node().parent()->show(extras > 1);
}

void ExtraPiece::tapMe() {
  if (!node().above<ModalPuzzle>()) return;
  auto chosen = later(this, [this](const Held<User>& who) {
    if (who) giveTo(who);
  });
  ModalConfirm::Make(localized(Localization::SEND_PIECE_CONFIRM), {},
                     [chosen] { ModalFriends::Make(ModalFriends::Mode::Select, chosen); });
}

// The friend's device hears of it at once and asks the server for its letters.
void ExtraPiece::giveTo(const Held<User>& who) {
  auto answered = [item = Ref<ExtraPiece>(this), who,
                   name = _title->text()](const Held<ServerRequest>& reply) {
    // Goes by the amount at the time of the reply and comes before the refusal is looked at, so
    // the chicklet is right in either case. With 2 copies one extra stays; with 1 it leaves the
    // tray.
    if (item && item->_row->getInt("amount") > 1)
      item->updateCounter();
    else if (item)
      MonoTray::Drop(item->node());
    if (toldOfRefusal(reply, whyGiftsStay())) return;
    SocketManager::P2PSendMessage(who->id(), "GIFT");
    showOutcome(*reply, [name, who] {
      ModalMessage::Make(localized(Localization::GIFT_SENT, {name, who->name()}));
    });
  };
  constexpr int puzzlePiece = 1;  // a row of "gifting"
  ServerBase::GiftingSendAmount(puzzlePiece, std::stoi(who->id()), 1, answered, _row->rowKey(),
                                true);
}
