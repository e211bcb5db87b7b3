/*
 * Shows one of two leaderboards in a single grid. A change of tab leads from toggled to load,
 * which enters the loading state and asks the server; show then leaves that state and fills the
 * grid. ChickletLeaders prepares the values of each row for display.
 */
#include "social/friends/ModalLeaders.h"

#include "base/Numbers.h"
#include "core/dialogs/OpenDialog.h"
#include "core/lists/LazyFiller.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/ToggleStateButton.h"
#include "core/widgets/ToggleStateGroup.h"
#include "data/binding/TieInDataSource.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"

void ModalLeaders::describe(Class<ModalLeaders>& c) {
  c.field("_tabs", &ModalLeaders::_tabs).field("_gridGlobal", &ModalLeaders::_gridGlobal);
  c.states<StateLoading, StateGlobal>();
}

Ref<ModalLeaders> ModalLeaders::Make() {
  auto dialog = openDialog<ModalLeaders>("modal/modalLeaders");
  dialog->_tabs->onToggleChanged.listen(dialog.get(),
                                        [dialog](ToggleStateButton* tab) { dialog->toggled(tab); });
  // Loaded directly, because toggled ignores the board that _board already names, and that starts
  // as Global.
  dialog->load(Board::Global);
  return dialog;
}

void ModalLeaders::toggled(ToggleStateButton* button) {
  // The tab's position among its siblings decides: the first is the global board, any other that
  // of friends.
  const Board board = button->node().index() == 0 ? Board::Global : Board::Friends;
  if (board != _board) load(board);
}

void ModalLeaders::load(Board board) {
  constexpr int trophies = 1, most = 100;  // the first is a row of the server's "leaderboards"
  // Set before the answer comes, so choosing the same tab again while loading sends no second
  // request.
  _board = board;
  // An answer that comes after the next change of tabs is that of a state which has been left.
  auto loaded =
      later(toState<StateLoading>().get(), [this](const auto& reply) { show(reply->parsed()); });
  if (board == Board::Global)
    ServerBase::PELeaderboardsTop(trophies, most, loaded, true);
  else
    ServerBase::LeaderboardsFriends(trophies, loaded);
}

void ModalLeaders::show(const Map& reply) {
  List scores = reply["scores"].list();
  // A player outside the leaders gets his own row at the end: after 100 scores his is the 101st.
  if (reply["iAmLeader"].toBool() == false && reply["myRecord"].isMap())
    scores.push_back(reply["myRecord"]);
  toState<StateGlobal>();
  _gridGlobal->chicklets().setAnchored({});
  MonoTray::LazyFiller::Make(*_gridGlobal)->clear().fillWith(scores).fill();
}

void ChickletLeaders::describe(Class<ChickletLeaders>&) {}

Held<TieInDataSource> ChickletLeaders::process(Held<TieInDataSource> source) {
  source->set("scoreFormatted", Numbers::Grouped(source->getInt("score")));
  // The number under "rank" is replaced by its text, whereas "score" stays a number beside its
  // formatted form.
  source->set("rank", "#" + Numbers::Grouped(source->getInt("rank")));
  source->set("mine", source->getString("objectid") == Game::Me->id());
  return source;
}
