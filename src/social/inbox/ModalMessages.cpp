#include "social/inbox/ModalMessages.h"

#include <algorithm>
#include <vector>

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
#include "social/people/Views.h"

void ModalMessages::describe(Class<ModalMessages>& c) {
  c.field("tray", &ModalMessages::tray).states<StateLoading, StateLoaded>();
}

Ref<ModalMessages> ModalMessages::Make() {
  CloseModalsOfType<ModalMessages>();
  auto dialog = openDialog<ModalMessages>("modal/modalMessages");
  dialog->toState<StateLoading>();
  ServerBase::MessagesSync(later(dialog.get(), [dialog](const auto&) { dialog->show(); }));
  return dialog;
}

// What is new is noted now: when the list is scrolled there, it has long been marked as read.
void ModalMessages::show() {
  constexpr int lettersAtOnce = 10;
  toState<StateLoaded>();
  auto filler = MonoTray::LazyFiller::Make(*tray, lettersAtOnce);
  auto age = [](const OstrandRow& letter) {
    return std::pair(letter.getLong("send_time"), letter.getInt("id"));
  };
  bool anyNew = false;
  for (const auto& letter : sortedBy(Game::Me->getRowSet("messages").toList(), age, true)) {
    const bool unread = letter->getLong("read_time") == 0;
    auto source = std::make_shared<TieInDataSource>(letter);
    source->set("new", unread);
    filler->addDataSource(source);
    anyNew |= unread;
  }
  filler->fill();
  if (anyNew) ServerBase::MessagesRead{AllFolders};
}

void MessageCounter::describe(Class<MessageCounter>& c) {
  c.field("_counter", &MessageCounter::_counter).field("_folders", &MessageCounter::_folders);
}

void MessageCounter::create() {
  if (!Game::Me) return _counter->hide();
  Game::Me->getRowSet("messages").OnFrameAfterChange.listen(this, [this] { recount(); });
  recount();
}

void MessageCounter::recount() {
  const bool all = _folders.empty() || _folders == std::vector{ModalMessages::AllFolders};
  int unread = 0;
  for (OstrandRow& letter : Game::Me->getRowSet("messages")) {
    const bool counts = all || std::ranges::count(_folders, letter.getInt("folder")) > 0;
    if (counts && letter.getLong("read_time") == 0) ++unread;
  }
  showCount(*_counter, unread);
}
