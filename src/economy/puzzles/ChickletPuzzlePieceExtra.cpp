#include "economy/puzzles/ChickletPuzzlePieceExtra.h"

#include "base/Utf8.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "economy/puzzles/ModalPuzzle.h"
#include "economy/puzzles/SharedPuzzlePiece.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "server/commands/Server.h"
#include "server/socket/SocketManager.h"
#include "social/friends/ModalFriends.h"

using ExtraPiece = ChickletPuzzlePieceExtra;

void ExtraPiece::describe(Class<ExtraPiece>& c) {
  c.field("title", &ExtraPiece::_title).field("text", &ExtraPiece::_text).field("holder", &ExtraPiece::_holder);
  c.operation("tapMe", &ExtraPiece::tapMe).states<StateEmpty, StateNormal>();
}

Held<TieInDataSource> ExtraPiece::process(Held<TieInDataSource> d) {
  _row = d->ostrandRow();
  auto art = SharedPuzzlePiece::Make(_row->getInt("collection_type"), index(), *_holder, 300);
  art->node().setAngles({0, 0, 45});
  _title->setText(node().above<ModalPuzzle>() ? art->coordinates() : "");
  updateCounter();
  showPeice();
  return d;
}

int ExtraPiece::index() const { return _row->getInt("generic_index"); }

void ExtraPiece::updateCounter() { count(_row->getInt("amount") - 1); }

void ExtraPiece::withholdOne() {
  const int extras = _row->getInt("amount") - 2;
  count(extras);
  if (extras < 1) toState<StateEmpty>();
}

void ExtraPiece::count(int extras) {
  _text->setText("x" + std::to_string(extras));
  _text->node().parent()->show(extras > 1);
}

void ExtraPiece::tapMe() {
  if (!node().above<ModalPuzzle>()) return;
  auto chosen = later(this, [this](const Held<User>& who) {
    if (who) giveTo(who);
  });
  ModalConfirm::Make("Send this piece to a friend?", {},
                     [chosen] { ModalFriends::Make(ModalFriends::Mode::Select, chosen); });
}

void ExtraPiece::giveTo(const Held<User>& who) {
  auto answered = [item = Ref<ExtraPiece>(this), who, name = _title->text()](const Held<ServerRequest>& reply) {
    if (reply->code() != 1) return void(ModalMessage::Sorry("The piece could not be sent."));
    ModalMessage::Make(Utf8::Format("{0} sent to {1}.", {name, Text::Escape(who->name())}));
    SocketManager::P2PSendMessage(who->id(), "GIFT");
    if (item) item->_row->getInt("amount") <= 1 ? destroy(item->node()) : item->updateCounter();
  };
  ServerBase::GiftingSendAmount(TypeSelect::Select("gifting", 1)->id(), std::stoi(who->id()), 1, answered,
                                _row->rowKey());
}
