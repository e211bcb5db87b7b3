/*
 * Deals starting spells to both sides of a match against the computer, lets the computer cast in
 * its turn, and checks what the server accepts when spells are bought and used. The tests share
 * one path: start the game, force a spell type, load the match scene, end the player's turn and
 * wait for the cast. Forcing has to come before the scene is loaded, because the opponent's cards
 * are dealt there. Two tests skip the cast and ask the SpellManager for deals directly, and the
 * last one talks to the backend without any match.
 */
#include <algorithm>
#include <set>

#include "base/Json.h"
#include "core/root/Context.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "match/computer/AITurnManager.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/LocalTurnManager.h"
#include "spells/SpellMatch.h"
#include "spells/casting/SpellImpact.h"
#include "spells/casting/SpellManager.h"
#include "spells/casting/SpellMediator.h"
#include "spells/casting/SpellSlot.h"

namespace {
using Types = std::vector<int>;

class Deal : public testing::Test {
 protected:
  // The settings are static and must be in place before the scene is reloaded, since the match is
  // built from them. On return it is the player's turn, so a test can end that turn at once.
  void playTheComputer() {
    PlayState::LocalMultiplayerSettings = LocalMultiplayerSettings(
        Game::Me, true, OstrandAuthorityServer::Singleton().get<User>(301), false);
    Game::reloadScene("contextPlay");
    game.frame(2);
    game.awaitMyTurn();
  }
  Types dealTo(const Player& player) {
    return Context::Get<SpellManager>()->selectStartingSpells(player);
  }
  // Writes a row for every spell type, so nothing is left over from the case before. For own({1},
  // {6}) type 1 gets amount 1 and favourite 1, type 6 gets amount 1 and favourite 0, and type 2
  // gets amount 0 and favourite 1: a favourite that is out of stock must not be dealt.
  void own(const Types& favourites, const Types& others) {
    for (TypeRow& type : TypeSelect::Select("spells")) {
      bool favourite = std::ranges::count(favourites, type.id()),
           other = std::ranges::count(others, type.id());
      game.give("spells", std::to_string(type.id()),
                {{"amount", int(favourite || other)}, {"favourite", int(!other)}});
    }
  }

  SpellMatch game;
};
}  // namespace

TEST_F(Deal, ForcedTypesComeFirstThenFavouritesThenOthersInStock) {
  game.start();
  playTheComputer();
  // In the second case type 1 is in every deal and two of 6 to 9 fill the rest. In the third, 9 is
  // dealt though none is in stock. In the fourth, 1 is both forced and a favourite, yet comes
  // once.
  const struct {
    Types forced, favourites, others, certain, possible;
    size_t count;
  } cases[] = {
      {{}, {1, 2, 3, 4, 5}, {6, 7}, {}, {1, 2, 3, 4, 5}, 3},
      {{}, {1}, {6, 7, 8, 9}, {1}, {1, 6, 7, 8, 9}, 3},
      {{9}, {}, {}, {9}, {9}, 1},
      {{1}, {1, 2}, {}, {1, 2}, {1, 2}, 2},
  };
  for (const auto& c : cases) {
    own(c.favourites, c.others);
    std::set<int> seen;
    for (int deal = 0; deal < 40; ++deal) {
      // Forcing lasts for one deal and is repeated here; the last case would fail if the 9 of the
      // case before were still waiting.
      for (int type : c.forced) SpellManager::ForceSelection(type);
      Types dealt = dealTo(SpellMatch::caster());
      // This has to be an ASSERT: the comparison below reads as many elements of the deal as there
      // are forced types, so a deal that is too short must stop the test first.
      ASSERT_EQ(std::set(dealt.begin(), dealt.end()).size(), c.count);
      EXPECT_TRUE(std::equal(c.forced.begin(), c.forced.end(), dealt.begin()));
      for (int type : c.certain) EXPECT_EQ(std::ranges::count(dealt, type), 1);
      seen.insert(dealt.begin(), dealt.end());
    }
    // The set yields its types in ascending order, so the possible types of a case must be listed
    // in that order too.
    EXPECT_EQ(Types(seen.begin(), seen.end()), c.possible);
  }
}

TEST_F(Deal, TheComputerDrawsWhatThereIsUnlessItIsForced) {
  game.start();
  playTheComputer();
  // Types 3, 4 and 5 have weight, but 5 is inactive, so two are left and the computer gets a hand
  // of two.
  for (TypeRow& type : TypeSelect::Select("spells"))
    type.setOverrides({{"weight", type.id() >= 3 && type.id() <= 5 ? 5 : 0},
                       {"active", int(type.id() != 5)}});  // not in the game any more
  EXPECT_TRUE(std::ranges::is_permutation(dealTo(SpellMatch::opponent()), Types{3, 4}));

  // Switching spells off empties the player's deal, but a forced type still reaches the computer,
  // for one deal.
  Context::Get<SpellManager>()->disableSpells();
  SpellManager::ForceAISpell(7);
  EXPECT_EQ(dealTo(SpellMatch::caster()), Types());
  EXPECT_EQ(dealTo(SpellMatch::opponent()), Types{7});
  EXPECT_EQ(dealTo(SpellMatch::opponent()), Types());
}

TEST_F(Deal, TheComputerCastsInItsTurnAndTheServerHearsNothingOfIt) {
  game.start();
  SpellManager::ForceAISpell(SpellMatch::TypeOf("LockOppTilesFor"));
  playTheComputer();
  // Four tiles are locked beforehand. The spell locks two more, so six in total prove that it
  // chose none of the four.
  for (size_t i = 0; i < 4; ++i) SpellMatch::caster().tiles()[i]->lockForTurns(2);
  game.endMyTurn();
  game.awaitMyTurn();
  EXPECT_TRUE(SpellMatch::opponent().spells().at(0)->casted);
  EXPECT_EQ(std::ranges::count_if(SpellMatch::caster().tiles(), &Tile::isLocked), 4 + 2)
      << "free tiles first";
  EXPECT_EQ(game.played("sfxOpponentSpellPlayed"), 1);
  EXPECT_EQ(game.backend.count("SpellConsume"), 0);
}

TEST_F(Deal, TheVictimSeesTheCardBeforeWebsFallOnHisTiles) {
  game.start();
  SpellManager::ForceAISpell(SpellMatch::TypeOf("LockOppTilesFor"));
  playTheComputer();
  game.endMyTurn();
  // Counts webs that can be seen, unlike isLocked(), which tells the state of the tile. The state
  // changes first and the picture follows: no web 0.7 seconds later, both after 1.3.
  auto webs = [] {
    return std::ranges::count_if(SpellMatch::caster().tiles(), [](const Tile* tile) {
      const Node* web = tile->visual->lockArt();
      return web && web->shown();
    });
  };
  game.await([] { return std::ranges::any_of(SpellMatch::caster().tiles(), &Tile::isLocked); });
  game.run(0.7f);
  EXPECT_NEAR(SpellMatch::opponent().spells()[0]->visual->node().find("flipper")->angles().y, 180,
              1)
      << "its face";
  EXPECT_EQ(webs(), 0);
  game.run(0.6f);
  EXPECT_EQ(webs(), 2);
}

// New tiles and cards are dealt at once, also while their card still shows its face.
TEST_F(Deal, WhatIsDealtIsHeardInTheSameMoment) {
  for (auto [effect, sound] :
       {std::pair{"ReplaceAllTiles", "sfxTileShuffle"}, {"RandomSpellSwap", "sfxCardMeet"}}) {
    game.start();
    SpellManager::ForceAISpell(SpellMatch::TypeOf(effect));
    playTheComputer();
    game.endMyTurn();
    // The sound may have been heard before the cast, in this round or the last, so only the
    // difference counts.
    const auto before = game.played(sound);
    game.await([] { return SpellMatch::opponent().spells()[0]->casted; });
    game.frame(3);
    EXPECT_EQ(game.played(sound), before + 1) << effect;
  }
}

TEST_F(Deal, TimeThatTheComputerStealsIsLostOnThePlayersSide) {
  game.start();
  SpellManager::ForceAISpell(SpellMatch::TypeOf("StealTime"));
  playTheComputer();
  game.endMyTurn();
  game.await("crunchTime");
  EXPECT_LT(game.node("crunchTime").worldPosition().x, 0);
  EXPECT_GT(game.node("extraTime").worldPosition().x, 0);
}

TEST_F(Deal, TheComputerStillPlaysAfterEveryCardThatItMayBeDealt) {
  game.start();
  playTheComputer();
  // Keeps the computer from playing by itself while the loop casts in its turn. The flag is static
  // and outlives the fixture, so it is set back below.
  AITurnManager::StartTurns = false;
  game.endMyTurn();
  Player& computer = SpellMatch::opponent();
  game.await([&] { return computer.isMyTurn(); });
  for (TypeRow& type : TypeSelect::Select("spells")->where("active", "=", 1)) {
    SpellSlot* slot = computer.spellSlots().front();
    // The same slot serves for all types, so the old card has to leave before the next one is put
    // in.
    SpellMediator::Discard(*slot->spell);
    Spell& spell = computer.spellToSlot(type.id(), slot, false, {});
    // Whether a card can be cast depends on its impact at that moment; one that cannot is passed
    // over.
    if (!spell.impact()->isCastable()) continue;
    game.run(0.3f);
    spell.cast();
    game.run(0.3f);
    EXPECT_TRUE(spell.casted && !computer.isCasting()) << type.getString("impact");
  }
  AITurnManager::StartTurns = true;
  game.awaitMyTurn();
  game.run(8);
  EXPECT_GT(computer.points(), 0);
  game.expectAtRest();
}

TEST_F(Deal, TheServerTakesOnlyWhatThePlayerHas) {
  Client ann = game.backend.player("Ann");
  auto amount = [&](const char* set, const char* key) {
    return game.backend.row(ann.user, set, key)["amount"];
  };
  const backend::Tables& tables = game.backend.world().tables;
  const int64_t rarity = *tables.row("spells", 26)["rarity"].toLong();
  const Value cost = *Json::Read(tables.row("rarities", rarity)["cost"].text());
  // The price comes from the tables, by way of the rarity of spell 26, so the test survives a
  // change of prices. Two units more than the price are given, and 2 is what remains after the one
  // purchase that succeeds.
  const int enough = 2 + *cost.at(0)["target"].toInt();
  game.backend.change([&](backend::Rows& rows) {
    rows.row(backend::player(ann.user), "currencies", "6").set("amount", enough);
    rows.row(backend::player(ann.user), "currencies", "1").set("amount", 24);
    rows.row(backend::player(ann.user), "spells", "26").set("amount", 0);
  });
  // The steps build on each other: a card cannot be used before it is bought, and the second
  // purchase fails because 2 units do not pay for it. A refused step must leave both amounts as
  // they were.
  const struct {
    const char *command, *type;
    int code, cards, dust;
  } steps[] = {{"SpellConsume", "26", -1, 0, enough}, {"SpellBuy", "999", -1, 0, enough},
               {"SpellBuy", "26", 1, 1, 2},           {"SpellBuy", "26", -1, 1, 2},
               {"SpellConsume", "26", 1, 0, 2},       {"SpellReplace", "", -1, 0, 2}};
  for (const auto& step : steps) {
    EXPECT_EQ(ann.send(step.command, {{"spellType", step.type}})["code"], step.code)
        << step.command;
    EXPECT_EQ(amount("spells", "26"), step.cards);
    EXPECT_EQ(amount("currencies", "6"), step.dust);
  }
  EXPECT_EQ(game.backend.row(ann.user, "stats", "spells")["c"], 1);
}
