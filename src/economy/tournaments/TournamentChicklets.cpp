/*
 * Fills in the rows of the tournament lists: each process method takes a data source, writes
 * display values into it and returns the same source. The leader and tier rows also choose a
 * visual state from that data. A tier row depends on the ModalAllTiers above it for the player's
 * score and the server's details of the tier.
 */
#include "economy/tournaments/TournamentChicklets.h"

#include "base/Numbers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "economy/tournaments/ModalAllTiers.h"
#include "engine/names/Class.h"

void ChickletTournamentLeader::describe(Class<ChickletTournamentLeader>& c) {
  c.states<StateDefault, StateHighlight>();
}

Held<TieInDataSource> ChickletTournamentLeader::process(Held<TieInDataSource> source) {
  if (source->getString("objectid") == Game::Me->id())
    toState<StateHighlight>();
  else
    toState<StateDefault>();
  // Read back from the state, so the choice above has to come first.
  source->set("mine", bool(state<StateHighlight>()));
  source->set("scoreFormatted", Numbers::Grouped(source->getInt("score")));
  source->set("rank", "#" + Numbers::Grouped(source->getInt("rank")));
  return source;
}

void ChickletPreviousLeaders::describe(Class<ChickletPreviousLeaders>&) {}

Held<TieInDataSource> ChickletPreviousLeaders::process(Held<TieInDataSource> source) {
  source->set("score", Numbers::Grouped(source->getInt("score")));
  return source;
}

void ChickletTournamentTier::describe(Class<ChickletTournamentTier>& c) {
  c.field("friends", &ChickletTournamentTier::_friends)
      .field("bottomArea", &ChickletTournamentTier::_bottomArea);
  c.states<StateProgress, StateHere, StateDone>();
}

// Of a tier that the server has not named, only name and prize are shown.
Held<TieInDataSource> ChickletTournamentTier::process(Held<TieInDataSource> source) {
  // The field holds a share, so 0.25 is shown as 25 percent.
  source->set("cohort",
              localized("Top {0}%", {Numbers::Fixed(source->getFloat("cohort_max") * 100)}));
  const auto* dialog = node().above<ModalAllTiers>();
  const TierReport::Tier* tier = dialog->tierInfo(source->getInt("id"));
  // Called before the early return so that a row without server details hides its friends area
  // too.
  showFriends(tier ? tier->friends : List());
  if (!tier) return source;

  const int score = dialog->score();
  // With 250 points and a tier that begins at 1000, the text names 750 and the progress is 0.25.
  // The exit score is exclusive: reaching it exactly already counts as done.
  if (score < tier->enterScore) {
    source->set("pointsToText",
                localized("{0} needed", {Numbers::Grouped(tier->enterScore - score)}));
    source->set("progress", float(score) / float(tier->enterScore));
    toState<StateProgress>();
  } else if (score < tier->exitScore) {
    toState<StateHere>();
  } else {
    toState<StateDone>();
  }
  return source;
}

// The row is lower without them.
void ChickletTournamentTier::showFriends(const List& ids) {
  _bottomArea->show(!ids.empty());
  for (const Value& id : ids)
    _friends->addDefaultChicklet(std::make_shared<TieInDataSource>(Map{{"userid", id}}));
}

void ChickletTierFriends::describe(Class<ChickletTierFriends>&) {}
