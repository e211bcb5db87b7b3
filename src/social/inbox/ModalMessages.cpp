/*
 * Shows the inbox and counts unread letters for a badge. Make opens the dialog as loading and asks
 * the server for the letters; show then fills the list and listens for changes of the player's
 * "messages" rows. Both the first fill and the later additions come from arrivals, which uses
 * _listed to hand out each id once. MessageCounter listens to the same rows on its own.
 */
#include "social/inbox/ModalMessages.h"

#include <algorithm>
#include <vector>

#include "base/Clock.h"
#include "core/dialogs/OpenDialog.h"
#include "core/lists/LazyFiller.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/rows/RowOrder.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "social/people/ShowCount.h"

void ModalMessages::describe(Class<ModalMessages>& c) {
  c.field("tray", &ModalMessages::tray).states<StateLoading, StateLoaded>();
}

Ref<ModalMessages> ModalMessages::Make() {
  CloseModalsOfType<ModalMessages>();
  auto dialog = openDialog<ModalMessages>("modal/modalMessages");
  dialog->toState<StateLoading>();
  // The reply is not looked at: after any answer, the list shows the letters that the player's
  // rows hold.
  ServerBase::MessagesSync(later(dialog.get(), [dialog](const auto&) { dialog->show(); }));
  return dialog;
}

void ModalMessages::show() {
  constexpr int lettersAtOnce = 10;
  toState<StateLoaded>();
  auto filler = MonoTray::LazyFiller::Make(*tray, lettersAtOnce);
  for (auto& letter : arrivals()) filler->addDataSource(std::move(letter));
  filler->fill();
  Game::Me->getRowSet("messages").OnFrameAfterChange.listen(this, [this] {
    size_t place = 0;
    // Two arrivals take places 0 and 1, the newer one on top, and push the older letters down.
    for (auto& letter : arrivals()) tray->addDefaultChicklet(std::move(letter))->setIndex(place++);
    // Only additions count as a move; a change that merely marks letters as read must not hold up
    // the player's taps.
    if (place) _movedAt = Clock::App().now;
  });
}

bool ModalMessages::hasJustMoved() const {
  constexpr double untilNoticed = 0.8;
  // Below zero, nothing has been added since the first fill. The span is in seconds.
  return _movedAt >= 0 && Clock::App().now < _movedAt + untilNoticed;
}

// Those that the list does not have yet, the newest first. What is new is noted now: when the list
// is scrolled there, it has long been marked as read.
std::vector<Held<TieInDataSource>> ModalMessages::arrivals() {
  auto age = [](const OstrandRow& letter) {
    // The id decides between letters sent at the same time, so their order is stable.
    return std::pair(letter.getLong("send_time"), letter.getInt("id"));
  };
  std::vector<Held<TieInDataSource>> letters;
  bool anyNew = false;
  for (const auto& letter : sortedBy(Game::Me->getRowSet("messages").toList(), age, true)) {
    // Ids are never taken out again, so a letter is not listed twice while this dialog is open.
    if (!_listed.insert(letter->getInt("id")).second) continue;
    const bool unread = letter->getLong("read_time") == 0;
    letters.push_back(std::make_shared<TieInDataSource>(letter));
    letters.back()->set("new", unread);
    anyNew |= unread;
  }
  // Sent once for the whole batch, and not at all if everything was read before.
  if (anyNew) ServerBase::MessagesRead{AllFolders};
  return letters;
}

void MessageCounter::describe(Class<MessageCounter>& c) {
  c.field("_counter", &MessageCounter::_counter).field("_folders", &MessageCounter::_folders);
}

void MessageCounter::create() {
  // Without a player there are no rows to listen to, so the badge just stays hidden.
  if (!Game::Me) return _counter->hide();
  Game::Me->getRowSet("messages").OnFrameAfterChange.listen(this, [this] { recount(); });
  recount();
}

void MessageCounter::recount() {
  // An empty list and one with just AllFolders both mean every folder; with {2, 3}, only unread
  // letters in those two count.
  const bool all = _folders.empty() || _folders == std::vector{ModalMessages::AllFolders};
  int unread = 0;
  for (OstrandRow& letter : Game::Me->getRowSet("messages")) {
    const bool counts = all || std::ranges::count(_folders, letter.getInt("folder")) > 0;
    if (counts && letter.getLong("read_time") == 0) ++unread;
  }
  showCount(*_counter, unread);
}
