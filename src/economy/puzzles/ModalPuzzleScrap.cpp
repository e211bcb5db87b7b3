/*
 * Exchanges the pieces left over from earlier puzzle events for what they are worth. leftOverRows
 * decides which rows count, and both PendingScrap and the dialog go by it, so they agree on what
 * is left. make lists the pieces and adds up their worth; tapClaim asks the server for the
 * exchange, and the dialog closes after the payout or after a message about the refusal. A reward
 * for a completed puzzle that was never claimed may come with the same reply.
 */
#include "economy/puzzles/ModalPuzzleScrap.h"

#include <algorithm>

#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/MLDisplay.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "main_screen/events/EventSync.h"
#include "server/commands/ServerBase.h"
#include "server/reports/AnalyticsWrapper.h"

// Pieces of earlier puzzles that are not kept from one to the next.
static std::vector<Held<OstrandRow>> leftOverRows() {
  auto event = EventSync::Current(EventSync::Puzzle);
  auto rows = Game::Me->getRowSet("collection_pieces").toList();
  // Drops what is not to be scrapped: rows of unknown collections, of other event types, of
  // collections that do not roll over as "Scrap", and of the event now running. Without a current
  // puzzle event every row is dropped. Callers can therefore look up the collection of a remaining
  // row without a test for null.
  std::erase_if(rows, [&](const Held<OstrandRow>& row) {
    auto collection = TypeSelect::Select("collections", row->getInt("collection_type"));
    return !event || !collection || collection->getInt("event_type") != EventSync::Puzzle ||
           collection->getString("event_roll_over") != "Scrap" ||
           row->getInt("event_id") == event->id();
  });
  return rows;
}

void ModalPuzzleScrap::describe(Class<ModalPuzzleScrap>& c) {
  c.field("payout", &ModalPuzzleScrap::_payout).field("tray", &ModalPuzzleScrap::_tray);
  c.field("claimButton", &ModalPuzzleScrap::_claimButton)
      .operation("tapClaim", &ModalPuzzleScrap::tapClaim);
}

ModalPuzzleScrap::PendingScrapState ModalPuzzleScrap::PendingScrap() {
  const auto rows = leftOverRows();
  if (rows.empty()) return PendingScrapState::None;
  // Rows can remain with an amount of 0, which is why they are told apart from having no rows at
  // all.
  const bool any = std::ranges::any_of(rows, [](auto& row) { return row->getInt("amount") > 0; });
  return any ? PendingScrapState::Has : PendingScrapState::ZeroOnly;
}

Ref<ModalPuzzleScrap> ModalPuzzleScrap::Make() {
  auto dialog = openDialog<ModalPuzzleScrap>("modal/modalPuzzleScrap");
  dialog->make();
  return dialog;
}

void ModalPuzzleScrap::make() {
  auto total = OstrandML::Make("[]");
  int count = 0;
  for (const Held<OstrandRow>& row : leftOverRows()) {
    const int amount = row->getInt("amount");
    if (amount > 0) _tray->addDefaultChicklet(std::make_shared<TieInDataSource>(row));
    auto worth =
        TypeSelect::Select("collections", row->getInt("collection_type"))->getOML("scrap_value");
    // The worth is merged once for each copy: rows with amounts 2, 0 and 1 give a count of 3, and
    // the row with 0 adds neither a chicklet nor any worth.
    for (int copy = 0; copy < amount; ++copy, ++count) total->merge(*worth);
  }
  // Rows without copies bring nothing, so the dialog closes before anything is reported.
  if (count == 0) return close();
  AnalyticsWrapper::Custom("puzzle_pieces_scrap", {{"count", count}});
  AnalyticsWrapper::ItemsAcquired(AnalyticsWrapper::AcquisitionType::Soft, "puzzle_scrap", total);
  _payout->show(total);
}

void ModalPuzzleScrap::tapClaim() {
  // Never enabled again, as every way on from here ends in closing the dialog.
  _claimButton->setInteractable(false);
  auto release = ServerRequest::ProcessResponsesPause(10);
  auto leave = later(this, [this](const Held<ServerRequest>& reply) {
    if (reply->code() == 1)
      return _payout->aToB(later(this, [this, reply] { giveUnclaimed(*reply); }));
    // The rows that came with the refusal tell why.
    auto refusal = ModalMessage::Sorry(
        PendingScrap() == PendingScrapState::None
            ? localized("You have already collected this.")
            : localized("The pieces could not be exchanged.\nThey are kept for next time."));
    refusal->onClose.listen(this, [this] { close(); });
  });
  ServerBase::CollectionItemScrap(EventSync::Puzzle,
                                  [leave, release](const Held<ServerRequest>& reply) mutable {
                                    // After a refusal the responses are let through first, because
                                    // leave asks PendingScrap, which needs the rows that came
                                    // along. After a success leave comes first, so that the payout
                                    // starts to move before the new amounts are taken in.
                                    if (reply->code() != 1) release();
                                    leave(reply);
                                    release();
                                  });
}

// The pieces may have been all there, although nobody came to claim the reward.
void ModalPuzzleScrap::giveUnclaimed(const ServerRequest& reply) {
  if (!reply.parsed().has("paid")) return close();
  ModalMessage::Make(localized("Your last puzzle was complete. Here is its reward!"),
                     OstrandML::Make(reply.field("paid")))
      ->onClose.listen(this, [this] { close(); });
}
