/*
 * Shows the player's league, record and current tournament, and leads into a match. Changes in the
 * player's rows call show(), which gathers all facts in one map and dispatches it to the template,
 * or updatePuzzleButton(), which decides alone whether the claim button is seen. frame() keeps the
 * countdown going and replaces the tournament once it has ended. A tap on play passes through at
 * most one offer, an advertisement or spells, before doPlay() loads the match scene.
 */
#include "main_screen/shell/SharedPanelPlay.h"

#include "base/Numbers.h"
#include "core/assets/FactoryHelpers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/RandomHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/SharedItemSwapper.h"
#include "data/binding/TieInDispatcher.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "economy/ads/AdPlacement.h"
#include "economy/ads/ModalPreGameAdPlacement.h"
#include "economy/leagues/ModalLeagueInfo.h"
#include "economy/puzzles/ModalPuzzle.h"
#include "economy/tournaments/ModalDailyTournament.h"
#include "economy/tournaments/SharedTierBadge.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "main_screen/shell/MainState.h"
#include "match/flow/PlayState.h"
#include "match_screen/results/ModalLowSpells.h"
#include "presentation/scenery/SharedMainBackground.h"
#include "server/commands/ServerBase.h"

void SharedPanelPlay::describe(Class<SharedPanelPlay>& c) {
  c.field("_buttonPuzzleClaim", &SharedPanelPlay::_buttonPuzzleClaim);
  c.field("_endsInText", &SharedPanelPlay::_endsInText).field("_avatar", &SharedPanelPlay::_avatar);
  c.operation("tapPlay", &SharedPanelPlay::tapPlay)
      .operation("tapEndsHelp", &SharedPanelPlay::tapEndsHelp);
  c.operation("tapTier", &SharedPanelPlay::tapTier)
      .operation("tapPuzzle", &SharedPanelPlay::tapPuzzle);
  c.operation("tapLeague", &SharedPanelPlay::tapLeague);
}

Ref<SharedPanelPlay> SharedPanelPlay::Make() {
  auto panel = FactoryHelpers::create<SharedPanelPlay>("shared/sharedPanelPlay");
  panel->make();
  return panel;
}

void SharedPanelPlay::make() {
  _avatar->run({Game::Me->id()});
  // Hidden until start() has looked at the running puzzle.
  _buttonPuzzleClaim->hide();
}

void SharedPanelPlay::start() {
  placeOnScreen();
  // Before the first show(), which takes the tournament's name and emblem from it.
  _event = EventSync::Current(EventSync::Tournament);
  for (const char* rows : {"users", "currencies"})
    Game::Me->getRowSet(rows).OnFrameAfterChange.listen(this, [this] { show(); });
  Game::Me->getRowSet("collection_pieces").OnFrameAfterChange.listen(this, [this] {
    updatePuzzleButton();
  });
  Game::Me->getRowSet("collections").OnFrameAfterChange.listen(this, [this] {
    updatePuzzleButton();
  });
  show();
  followTournament();
  updatePuzzleButton();
}

void SharedPanelPlay::onFocus() {
  Panel::onFocus();
  if (auto backdrop = MainState::Background()) backdrop->toRegular();
}

void SharedPanelPlay::frame() {
  Panel::frame();
  followTournament();
}

// At midnight the next one takes the place of the one that is shown.
void SharedPanelPlay::followTournament() {
  // Having no event counts as over, so a tournament that appears later is picked up as well. While
  // there is no successor the old event is kept, and this asks again in the next frame.
  const bool isOver = !_event || !_event->running();
  if (auto next = isOver ? EventSync::Current(EventSync::Tournament) : nullptr) {
    _event = next;
    // The new event needs what start() did for the first one: the texts and the puzzle button are
    // renewed, and the badge is started again. Joining comes before these so that they are drawn
    // afterwards.
    Context::Get<EventSync>()->runAutoJoin();
    show();
    updatePuzzleButton();
    if (auto* badge = node().below<SharedTierBadge>()) badge->start();
  }
  if (_event) _countdown.show(*_endsInText, _event->timeLeft(), 5);
}

// The player's league, and how far it is to the next.
static Map leagueFacts() {
  auto league = Game::Me->eloTier();
  // Leagues are numbered in ascending order, so the next one is at id + 1; after the last there is
  // none.
  auto next = TypeSelect::Select("elo_tiers", league->id() + 1);
  const int trophies = Game::Me->amountOf(Currency::Trophies), from = league->getInt("min_count");
  const int to = next ? next->getInt("min_count") : 0;
  // With 150 trophies in a league from 100 and the next from 200, the text is "150 / 200" and the
  // way is 0.5. In the last league "to" is 0, which leaves the bare count and a full bar, and also
  // avoids a division by zero.
  return {{"league", league->getString("name")},
          {"badge", league->getString("badge")},
          {"trophies", Numbers::Grouped(trophies) + (next ? " / " + Numbers::Grouped(to) : "")},
          {"way", to > from ? float(trophies - from) / float(to - from) : 1.0f}};
}

static std::string record() {
  const int count = Game::Me->statistic("wins");
  if (count == 0) return localized("Your first win is waiting");
  return localized("{0} {0:match|matches} won", {Numbers::Grouped(count)});
}

// Sends the whole set of facts each time, so a change in any of them needs no more than this call.
// Without a theme the general name and icon stand in.
void SharedPanelPlay::show() {
  Map facts = leagueFacts();
  auto theme = _event ? TypeSelect::Select("event_themes", _event->theme()) : nullptr;
  facts.set("name", Game::Me->name());
  facts.set("record", record());
  facts.set("hasTournament", bool(_event));
  facts.set("tournament", theme ? theme->getString("name") : localized("Tournament"));
  facts.set("emblem", theme ? theme->getString("sprite") : "icons/nav/tournament");
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(std::move(facts)));
}

void SharedPanelPlay::updatePuzzleButton() {
  auto puzzle = RunningPuzzle::Now();
  _buttonPuzzleClaim->show(puzzle && puzzle->ready());
}

// The claim button goes at once and is judged again when the dialog closes, since the puzzle may
// have been claimed there.
void SharedPanelPlay::tapPuzzle() {
  _buttonPuzzleClaim->hide();
  if (auto dialog = ModalPuzzle::Make())
    dialog->onClose.listen(this, [this] { updatePuzzleButton(); });
}

// One of those that can be shown now, by chance.
Ref<AdPlacement> SharedPanelPlay::checkForActivePlacement() {
  constexpr int forHint = 4, forSpells = 2;  // rows of "ad_placements"
  // Without a placement for the hint nothing is offered, not even the one for spells.
  if (!AdPlayer::IsReady() || !AdPlayer::GetPlacement(forHint)) return nullptr;
  std::vector<Ref<AdPlacement>> available;
  for (int id : {forHint, forSpells})
    if (auto placement = AdPlayer::GetPlacement(id); placement && placement->isAvailable())
      available.push_back(placement);
  return available.empty() ? nullptr
                           : available[size_t(RandomHelpers::Random(0, int(available.size())))];
}

// A new player is let into his first matches without any offer.
void SharedPanelPlay::tapPlay() {
  // An advertisement goes before the hint at low spells, and one tap never brings both. Each
  // dialog is handed doPlay() to go on with.
  if (Game::Me->personal()->getInt("mainTutorial") != 1 || ModalLowSpells::PlayerIsNew())
    return doPlay();
  if (auto placement = checkForActivePlacement())
    ModalPreGameAdPlacement::Make(placement, doPlay);
  else if (ModalLowSpells::IsDue())
    ModalLowSpells::Make(doPlay);
  else
    doPlay();
}

// Static, so that the dialogs can take it as a plain function; the reload is tied to the game's
// context and not to this panel.
void SharedPanelPlay::doPlay() {
  const Action play = later(Game::Context().get(), [] { Game::reloadScene("contextPlay"); });
  // With no match known to be running the scene loads at once. Otherwise the player's data is
  // fetched first and the scene loads when the answer is there.
  if (!PlayState::MatchIsRunning()) return play();
  ServerBase::GetMe([play](const auto&) { play(); });  // it may have ended on another device
}

void SharedPanelPlay::tapEndsHelp() {
  ModalMessage::Make(
      localized("When this timer runs out, the daily tournament is over and prizes will be awarded "
                "based on what tier your finished in.\n\nA new puzzle will also begin and you will "
                "be given new daily missions!"));
}

void SharedPanelPlay::tapTier() { ModalDailyTournament::Make(); }
void SharedPanelPlay::tapLeague() { ModalLeagueInfo::Make(Game::Me.get()); }
