/*
 * Shows the opponents a player has met, in a grid that waits for the server. Make sets the loading
 * state before it sends the request, and the answer leads to loaded, which changes the state and
 * fills the grid.
 */
#include "match_screen/challenges/SharedRecentOpponents.h"

#include "core/assets/FactoryHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/rows/OstrandRowSet.h"
#include "engine/names/Class.h"
#include "server/commands/Server.h"

void SharedRecentOpponents::describe(Class<SharedRecentOpponents>& c) {
  c.field("_grid", &SharedRecentOpponents::_grid).states<StateLoading, StateLoaded>();
}

Ref<SharedRecentOpponents> SharedRecentOpponents::Make() {
  auto list = FactoryHelpers::create<SharedRecentOpponents>("shared/sharedRecentOpponents");
  list->toState<StateLoading>();
  // The answer's content is ignored: it only tells that the rows held by Game::Me can be read now.
  Server::LobbyRecentOpponents(later(list.get(), [list](const auto&) { list->loaded(); }));
  return list;
}

void SharedRecentOpponents::loaded() {
  toState<StateLoaded>();
  _grid->fillWith(Game::Me->getRowSet("recent_opponents").sort("time", true));
}

void ChickletRecentOpponent::describe(Class<ChickletRecentOpponent>&) {}
