/*
 * Offers the player's own letter tiles and pieces of the running puzzle as gifts to one user. Make
 * opens the dialog, shows the recipient and fills the tray; each chicklet then reads its row in
 * process and takes the look of a tile or a piece. A tap on a chicklet asks for confirmation and
 * calls send on the dialog above it, which closes once the server has answered.
 */
#include "social/card/ModalGiftQuickPick.h"

#include "base/Numbers.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/ConversionHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/texts/Localization.h"
#include "economy/puzzles/RunningPuzzle.h"
#include "economy/puzzles/SharedPuzzlePiece.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"
#include "server/commands/ServerBase.h"
#include "server/reports/AnalyticsWrapper.h"
#include "server/socket/SocketManager.h"
#include "server/transport/ServerRequest.h"
#include "social/clubs/Alliance.h"
#include "social/people/Refusal.h"
#include "social/people/Relation.h"

void ModalGiftQuickPick::describe(Class<ModalGiftQuickPick>& c) {
  c.field("_giftTray", &ModalGiftQuickPick::_giftTray);
}

Ref<ModalGiftQuickPick> ModalGiftQuickPick::Make(const std::string& userId, int puzzleIndex) {
  auto dialog = openDialog<ModalGiftQuickPick>("modal/modalGiftQuickPick");
  dialog->_who = userOf(userId);
  dialog->showRecipient();
  if (!dialog->_who->defaultRow()) {  // known from the chat alone
    // Without a default row the first dispatch carried an empty name, so the recipient is shown a
    // second time when the fetch has answered.
    const Action known = later(dialog.get(), [dialog] { dialog->showRecipient(); });
    ServerBase::FetchObject(userId, User::ObjectType, [known](const auto&) { known(); });
  }
  dialog->fill(puzzleIndex);
  return dialog;
}

void ModalGiftQuickPick::showRecipient() {
  const std::string name = _who->defaultRow() ? _who->name() : "";
  node().need<TieInDispatcher>().dispatch(
      std::make_shared<TieInDataSource>(Map{{"avatar", _who->id()}, {"name", name}}));
}

void ModalGiftQuickPick::fill(int puzzleIndex) {
  auto offer = [this](const Held<OstrandRow>& gift, bool featured) {
    auto source = std::make_shared<TieInDataSource>(gift);
    source->set("featured", featured);
    return _giftTray->addDefaultChicklet(source);
  };
  // Tiles come first, in the order of their id, and are never featured, since puzzleIndex counts
  // pieces alone. Without a running puzzle they are all that is offered.
  for (const auto& tile : Game::Me->getRowSet("letter_tiles").where("amount", ">", 0)->sort("id"))
    offer(tile, false);
  const auto puzzle = RunningPuzzle::Now();
  if (!puzzle) return;
  // What is left of an earlier one is only good for scrap.
  for (const auto& piece : Game::Me->getRowSet("collection_pieces")
                               .where("event_id", "=", puzzle->eventKey())
                               ->where("amount", ">", 0)
                               ->toList()) {
    const bool featured = piece->getInt("generic_index") == puzzleIndex;
    Ref<Node> item = offer(piece, featured);
    if (!featured) continue;
    // Setting the index to -1 limits the mark to one item: if 4 was asked for and two rows have
    // the number 4, the first is featured and centred and the second stays plain.
    puzzleIndex = -1;
    _giftTray->scrollToChicklet(item, MonoTray::PlacementType::Center);
  }
}

static void giftArrived(const User& who, const Map& reply) {
  if (reply["giftingType"].toInt() == ModalGiftQuickPick::LetterTile) {
    // Two players without a club would compare as equal, so the own club has to exist before the
    // two are compared.
    const bool sameClub = Game::Me->alliance() && who.alliance() == Game::Me->alliance();
    AnalyticsWrapper::Custom("club_tile_gifted", {{"letter", reply["rowKey"].toInt().value_or(0)},
                                                  {"is_club_member", sameClub}});
  } else {
    AnalyticsWrapper::Custom("puzzle_piece_gifted");
  }
  SocketManager::P2PSendMessage(who.id(), "GIFT");
}

void ModalGiftQuickPick::send(int giftingType, const std::string& rowKey, int amount) {
  // The dialog takes no more touches while the request is under way, or a second tap could send
  // another gift.
  node().need<Group>().interactable = false;
  // The callback keeps the user himself but tests its reference to the dialog, so the outcome is
  // reported even when the dialog has gone. A refusal closes the dialog too, and then neither
  // analytics nor the recipient hears of a gift.
  auto answered = [dialog = Ref(this), who = _who](const Held<ServerRequest>& reply) {
    if (dialog) dialog->close();
    if (toldOfRefusal(reply, whyGiftsStay())) return;
    giftArrived(*who, reply->parsed());
    showOutcome(*reply, [who] {
      ModalMessage::Make(localized("Successfully gifted to {0}", {who->name()}));
    });
  };
  ServerBase::GiftingSendAmount(giftingType, ConversionHelpers::ToInt32(_who->id()), amount,
                                answered, rowKey);
}

// --- One thing to give ---

void ChickletGiftQuickPick::describe(Class<ChickletGiftQuickPick>& c) {
  using T = ChickletGiftQuickPick;
  c.field("_title", &T::_title).field("_text", &T::_text).field("_holder", &T::_holder);
  c.operation("tapSend", &T::tapSend).states<StateClubTile, StatePuzzledPiece>();
}

Held<TieInDataSource> ChickletGiftQuickPick::process(Held<TieInDataSource> source) {
  _row = source->ostrandRow();
  if (!_row) return source;
  const int amount = _row->getInt("amount");
  // A single item shows no count, while three show "x3".
  _text->setText(amount == 1 ? "" : "x" + Numbers::Grouped(amount));
  if (_row->rowSet().name() == "letter_tiles")
    toState<StateClubTile>();
  else
    showPiece();
  return source;
}

void ChickletGiftQuickPick::showPiece() {
  const int index = _row->getInt("generic_index");
  toState<StatePuzzledPiece>();
  _title->setText(RunningPuzzle::PieceName(index));
  constexpr int wholePuzzle = 450;  // its width, of which the piece has a third
  SharedPuzzlePiece::Make(_row->getInt("collection_type"), index, *_holder, wholePuzzle);
}

void ChickletGiftQuickPick::tapSend() {
  ModalGiftQuickPick* dialog = node().above<ModalGiftQuickPick>();
  // The state set by process tells the kind, so it must match the row set of _row. The key is read
  // at the tap and carried along to the confirmation, which sends one item.
  const int kind =
      state<StateClubTile>() ? ModalGiftQuickPick::LetterTile : ModalGiftQuickPick::PuzzlePiece;
  ModalConfirm::Make(
      localized(Localization::SEND_PIECE_CONFIRM_TO, {dialog->who()->name()}), {},
      later(dialog, [dialog, kind, key = _row->rowKey()] { dialog->send(kind, key, 1); }));
}
