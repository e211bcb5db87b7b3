/*
 * Prepares each league row as its data is bound: adds the grouped trophy count and selects the
 * state. The row matching the dialog's league also gets the player's avatar and scrolls itself
 * into the centre.
 */
#include "economy/leagues/ChickletLeagueInfo.h"

#include "base/Numbers.h"
#include "core/lists/MonoTray.h"
#include "core/root/User.h"
#include "economy/leagues/ModalLeagueInfo.h"
#include "engine/names/Class.h"

void ChickletLeagueInfo::describe(Class<ChickletLeagueInfo>& c) {
  c.states<StateCurrent, StateDefault>();
}

Held<TieInDataSource> ChickletLeagueInfo::process(Held<TieInDataSource> source) {
  source->set("trophies", Numbers::Grouped(source->getInt("min_count")));
  // The row must sit beneath a ModalLeagueInfo, which supplies the league and the player.
  const auto* dialog = node().above<ModalLeagueInfo>();
  if (source->type() != dialog->league()) {
    toState<StateDefault>();
    return source;
  }
  source->set("avatar", dialog->who()->id());
  toState<StateCurrent>();
  node().above<MonoTray>()->scrollToChicklet(node(), MonoTray::PlacementType::Center, {}, false,
                                             0.4f);
  return source;
}
