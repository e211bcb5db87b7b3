/*
 * Searches for players on the server and offers to befriend those found. doSearch clears the grid,
 * sends the text and fills the grid from the reply. Each row remembers its user id in process, and
 * showRelation turns the relation to him into one of four states, of which only StateNotFriends
 * lets tapAddFriend go on.
 */
#include "social/friends/ModalUserSearch.h"

#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Text.h"
#include "server/commands/ServerBase.h"
#include "social/people/Relation.h"

void ModalUserSearch::describe(Class<ModalUserSearch>& c) {
  using T = ModalUserSearch;
  c.field("_findMeText", &T::_findMeText).field("_emptyText", &T::_emptyText);
  c.field("_searchInput", &T::_searchInput).field("_grid", &T::_grid);
  // Two names lead to the same method, so either starts a search.
  c.operation("doSearch", &T::doSearch).operation("tapSearch", &T::doSearch);
}

Ref<ModalUserSearch> ModalUserSearch::Make() {
  auto dialog = openDialog<ModalUserSearch>("modal/modalUserSearch");
  dialog->_findMeText->setText(localized(
      "Ask friends to search for <#00FF00><B>{0}</B></COLOR> to find you.", {Game::Me->id()}));
  return dialog;
}

void ModalUserSearch::doSearch() {
  constexpr int most = 25;
  // One search at a time, so the results of an earlier one can't land in the grid of a later one.
  if (_searching) return;
  _grid->clear();
  _grid->chicklets().setAnchored({});
  _emptyText->setText(localized("No Results"));
  // With an empty input the old results are still cleared, but nothing is asked and the flag stays
  // false.
  _searching = !_searchInput->text().empty();
  _grid->setFilling(_searching);
  if (!_searching) return;
  ServerBase::UserSearch(_searchInput->text(), most, later(this, [this](const auto& reply) {
                           _searching = false;
                           _grid->fillWith(reply->field("results").list());
                           _grid->setFilling(false);
                         }));
}

void ChickletUserSearch::describe(Class<ChickletUserSearch>& c) {
  c.operation("tapAddFriend", &ChickletUserSearch::tapAddFriend);
  c.states<StateNotFriends, StateRequested, StateFriends, StateOther>();
}

Held<TieInDataSource> ChickletUserSearch::process(Held<TieInDataSource> source) {
  _userId = source->getString("userid");
  source->set("name", userOf(_userId)->name());
  showRelation();
  return source;
}

void ChickletUserSearch::showRelation() {
  const std::string relation = Relation::With(_userId);
  // The player may find himself. Having no relation to himself, he would otherwise pass for a
  // stranger and be offered a request.
  if (relation == Relation::None && _userId != Game::Me->id())
    toState<StateNotFriends>();
  else if (relation == Relation::Pending)
    toState<StateRequested>();
  else if (relation == Relation::Friend)
    toState<StateFriends>();
  else
    toState<StateOther>();
}

void ChickletUserSearch::tapAddFriend() {
  if (!state<StateNotFriends>()) return;
  // Changed before the server is asked, so a second tap fails the check above. The callback then
  // shows the actual relation: if that is still None, the row returns to StateNotFriends and can
  // be tapped again.
  toState<StateRequested>();
  Relation::Ask(_userId, later(this, [this] { showRelation(); }));
}
