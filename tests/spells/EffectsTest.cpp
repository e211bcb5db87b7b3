/*
 * Casts one spell per case and checks its result three times: right after the cast, after
 * rejoining the match, and on the opponent's device, which is fed the recorded events. The table
 * of cases drives a single parameterised test; a snapshot taken before the cast gives the checks
 * something to compare with. The three results must agree as a state string, so an effect that is
 * not carried over completely shows up even where its own check would miss it. A separate test
 * makes sure that no impact in the spell table lacks a case.
 */
#include <algorithm>

#include "backend/store/Samples.h"
#include "core/root/Context.h"
#include "data/tables/TypeRow.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/RoundManager.h"
#include "match/words/TurnValidation.h"
#include "spells/SpellMatch.h"

namespace {
using CellKind = GameBoardCell::Special;

// The match just before the cast.
struct Before {
  // The initialisers run on construction, so declaring a Before takes the snapshot. That must
  // happen after the match is hosted and before the card is dragged.
  std::vector<int> mine = SpellMatch::values(SpellMatch::caster()),
                   theirs = SpellMatch::values(SpellMatch::opponent());
  // A point in time rather than a duration, so it stays put while the clock runs: 40 seconds left
  // at 1000 and 30 left at 1010 both give 1040. Thus the checks can compare it many seconds later.
  double deadline = Deadline();
  std::vector<CellKind> specials = Specials();

  static double Deadline() {
    return Clock::App().utc + Context::Get<LocalTurnManager>()->timeLeft();
  }
  static std::vector<CellKind> Specials() {
    std::vector<CellKind> all;
    for (GameBoardCell* cell : SpellMatch::board().cells()) all.push_back(cell->special());
    return all;
  }
  // Lists the present kind of each cell that has changed since the snapshot, which includes None
  // for a cell that lost its kind. The lookup by id relies on cells() being in the order of the
  // ids.
  std::vector<CellKind> added() const {
    std::vector<CellKind> fresh;
    for (GameBoardCell* cell : SpellMatch::board().cells())
      if (cell->special() != specials[size_t(cell->id())]) fresh.push_back(cell->special());
    return fresh;
  }
};

struct EffectCase {
  std::string effect;
  float highPoint;  // seconds after the last touch
  // Runs after the cast and again after the rejoin with the same snapshot, so it has to look at
  // lasting state and not at something that shows for a moment.
  std::function<void(const Before&)> check;
  // Left empty for a spell that asks nothing of the player; the test then skips the step of
  // choosing.
  std::function<void(SpellMatch&)> choose = {};
};
// GoogleTest finds this by argument-dependent lookup and names the case in its messages, where it
// would otherwise print raw bytes.
void PrintTo(const EffectCase& c, std::ostream* out) { *out << c.effect; }

Player& one() { return SpellMatch::caster(); }
Player& two() { return SpellMatch::opponent(); }
template <class Things, class Test>
int howMany(const Things& things, Test test) {
  return int(std::ranges::count_if(things, test));
}
// Works on a copy, so the snapshot keeps its values for the second check.
std::vector<int> each(std::vector<int> values, const std::function<int(int)>& change) {
  std::ranges::transform(values, values.begin(), change);
  return values;
}
// The suggested move lies on the board as a placement not yet submitted, which is why the
// validation of the current turn can judge it.
void expectAWord(const Before&) {
  auto validation = Context::Get<TurnValidation>();
  EXPECT_TRUE(validation->validPlacement() && validation->placedWords().isValidMove());
}

const EffectCase effectCases[] = {
    {"AddRandomStartLocations", 1.2f,
     [](const Before& b) {
       // Needed because the next line would also hold for an empty list.
       EXPECT_FALSE(b.added().empty());
       EXPECT_EQ(b.added(), std::vector(b.added().size(), CellKind::Start));
     }},
    {"AddSpecialCells", 1.49f,
     [](const Before& b) {
       EXPECT_EQ(
           howMany(b.added(),
                   [](auto kind) { return kind > CellKind::Start && kind < CellKind::TripleWord; }),
           3);
     }},
    {"CellBlock", 1.5f, [](auto&) { EXPECT_TRUE(SpellMatch::board().getCell(57).blocked()); },
     [](SpellMatch& game) { game.pickCell(57); }},
    {"HideLoot", 1.06f,
     [](auto&) {
       EXPECT_EQ(
           howMany(SpellMatch::board().cells(), [](auto* cell) { return bool(cell->loot()); }), 4);
     }},
    {"HideTrap", 0.95f, [](auto&) { EXPECT_TRUE(SpellMatch::board().getCell(57).isTrapped()); },
     [](SpellMatch& game) { game.pickCell(57); }},
    {"Scatter", 0.6f,
     [](const Before& b) {
       // The specials change places, but none is gained or lost, and cell 40 must still be the
       // start.
       EXPECT_TRUE(std::ranges::is_permutation(b.specials, Before::Specials()));
       EXPECT_EQ(SpellMatch::board().getCell(0).special(), CellKind::None);
       EXPECT_EQ(SpellMatch::board().getCell(40).special(), CellKind::Start);
     }},

    {"AddPointsToAllMine", 0.7f,
     [](const Before& b) {
       EXPECT_EQ(SpellMatch::values(one()), each(b.mine, [](int v) { return v + 2; }));
       EXPECT_EQ(SpellMatch::values(two()), b.theirs);
     }},
    {"MultiplyBoth", 0.9f,
     [](const Before& b) {
       EXPECT_EQ(SpellMatch::values(one()), each(b.mine, [](int v) { return 2 * v; }));
       EXPECT_EQ(SpellMatch::values(two()), each(b.theirs, [](int v) { return 2 * v; }));
       // The C already lies on the board and keeps its 3 points; doubling reaches the tiles in
       // hand.
       EXPECT_EQ(SpellMatch::tile(one(), 'C').value(), 3);
     }},
    {"SetAllTileValues", 0.6f,
     [](auto&) { EXPECT_EQ(SpellMatch::values(one()), std::vector(7, 5)); }},
    {"SetTileValue", 0.4f, [](auto&) { EXPECT_EQ(SpellMatch::tile(one(), 'S').value(), 6); },
     [](SpellMatch& game) { game.pick(SpellMatch::tile(one(), 'S')); }},

    {"AddTime", 5.2f, [](const Before& b) { EXPECT_NEAR(Before::Deadline(), b.deadline + 30, 1); }},
    {"StealTime", 5.2f,
     [](const Before& b) {
       // The caster gains 15 seconds now, while the opponent's loss is kept as a penalty to be
       // collected later.
       EXPECT_NEAR(Before::Deadline(), b.deadline + 15, 1);
       EXPECT_EQ(two().popTimePenalty(), 15);
     }},
    {"SetTurnDuration", 5.6f,
     [](const Before& b) {
       // The running turn keeps its deadline; the new length shows in the base duration alone.
       EXPECT_NEAR(Before::Deadline(), b.deadline, 1);
       EXPECT_EQ(Context::Get<RoundManager>()->baseTurnDuration(), 45);
     }},

    {"LockAllOppSpells", 0.6f,
     [](auto&) {
       EXPECT_EQ(howMany(two().spells(), [](auto* spell) { return spell->lockedForTurns == 2; }),
                 3);
     }},
    {"RandomSpellSwap", 2,
     [](auto&) {
       // The new card has taken the place of the one that was cast, so card() now returns a
       // different spell, not yet cast.
       EXPECT_EQ(&SpellMatch::card(), one().spells().back());
       EXPECT_TRUE(SpellMatch::card().freebie && !SpellMatch::card().casted);
     }},
    {"SpellCopy", 2,
     [](auto&) { EXPECT_EQ(SpellMatch::card().typeId, SpellMatch::TypeOf("RandomSpellSwap")); },
     [](SpellMatch& game) { game.pick(*two().spells().at(2)); }},

    {"BestOfBoth", 0.2f,
     [](auto&) {
       EXPECT_EQ(SpellMatch::rack(one()), "HELPING");
       EXPECT_EQ(SpellMatch::rack(two()), "SRUNDOG");
     },
     [](SpellMatch& game) { game.touch("sharedBestOfBoth/body/switch"); }},
    {"Theft", 0.15f,
     [](auto&) {
       // A dot is an empty slot. The stolen L comes to an eighth slot at the end, and the victim
       // is left with a gap where it was.
       EXPECT_EQ(SpellMatch::rack(one()), ".OGSRUNL");
       EXPECT_EQ(SpellMatch::rack(two()), "HE.PING");
     },
     [](SpellMatch& game) { game.pick(SpellMatch::tile(two(), 'L')); }},
    {"RandomTileSwap", 0.3f,
     [](auto&) {
       auto wasTheirs = [](const Tile* tile) {
         return tile->id() >= 7;
       };  // after three played and four kept
       EXPECT_EQ(howMany(one().tilesInHand(), wasTheirs), 3);
       EXPECT_EQ(SpellMatch::rack(two()).find('.'), std::string::npos);
       EXPECT_NE(SpellMatch::rack(two()), "HELPING");
     }},

    {"AddFilledSlots", 1.2f,
     [](auto&) {
       EXPECT_EQ(one().tileSlots().size(), 8u);
       EXPECT_NE(SpellMatch::rack(one()).back(), '.');
     }},
    {"LockOppTilesFor", 0.6f, [](auto&) { EXPECT_EQ(howMany(two().tiles(), &Tile::isLocked), 2); }},
    {"RemoveTiles", 0.2f, [](auto&) { EXPECT_FALSE(SpellMatch::board().getCell(39).tile()); },
     [](SpellMatch& game) { game.pick(SpellMatch::tile(one(), 'C')); }},
    {"ReplaceAllTiles", 0.2f,
     [](auto&) {
       EXPECT_EQ(howMany(one().tiles(), &Tile::discarded), 7);
       EXPECT_EQ(SpellMatch::rack(one()).find('.'), std::string::npos);
     }},
    {"SelectAndReplaceTiles", 0.3f,
     [](auto&) {
       EXPECT_EQ(howMany(one().tiles(), &Tile::discarded), 2);
       EXPECT_EQ(SpellMatch::rack(one()).find('.'), std::string::npos);
     },
     [](SpellMatch& game) {
       game.pick(SpellMatch::tile(one(), 'D'));
       game.pick(SpellMatch::tile(one(), 'U'));
       game.touch("sharedSelectMultipleTiles/done");
     }},
    {"Swapsies", 0.35f,
     [](auto&) {
       EXPECT_EQ(SpellMatch::board().getCell(SpellMatch::LaidD).tile()->text(), "Q");
       EXPECT_EQ(SpellMatch::tile(one(), 'Q').value(), 10);
     },
     [](SpellMatch& game) {
       game.pick(SpellMatch::tile(one(), 'D'));
       game.run(1);
       game.look("letters");
       // The letters are children in alphabetical order, so Q is number 16.
       game.tap(game.node("modalPickALetter/body/letters").child('Q' - 'A')->toScreen());
     }},

    {"SuggestBestMove", 1.5f,
     [](const Before& b) {
       expectAWord(b);
       EXPECT_EQ(Context::Get<TurnValidation>()->placedWords().points(), 15) << "the most";
     }},
    {"SuggestAMove", 1.5f,
     [](const Before& b) {
       expectAWord(b);
       EXPECT_LT(Context::Get<TurnValidation>()->placedWords().points(), 15) << "not the best one";
     }},
};

class SpellEffect : public testing::TestWithParam<EffectCase> {
 protected:
  SpellMatch game;
};
}  // namespace

// Also holds the rule that ties the table to the computer player: a spell that the computer may be
// dealt must not need a choice, and its "ai" column must not be 0.
TEST_P(SpellEffect, IsTheSameWhenCastWhenReplayedAndOnTheOtherDevice) {
  const EffectCase& c = GetParam();
  game.host({c.effect});
  Before before;
  // The reference is kept from before the cast, since card() may name another spell afterwards. It
  // is not used any more once the match has been rejoined.
  Spell& spell = SpellMatch::card();
  bool computerMayHoldIt = spell.type->getInt("active") == 1;
  EXPECT_FALSE(computerMayHoldIt && (c.choose || spell.type->getInt("ai") == 0));
  game.drag(spell);
  if (c.choose) {
    game.run(3);
    game.look(c.effect + "_choice");
    c.choose(game);
  }
  game.run(c.highPoint);
  game.look(c.effect + "_cast");
  // Fills up to ten seconds from the end of the last run, whatever the high point: 1.2 is followed
  // by 8.8.
  game.run(10 - c.highPoint);

  EXPECT_TRUE(spell.casted);
  EXPECT_EQ(game.backend.row(game.me(), "spells", std::to_string(spell.typeId))["amount"], 1);
  game.expectAtRest();
  c.check(before);
  // State and tape are both taken before the rejoin, so the later comparisons are with the
  // original cast.
  const std::string result = SpellMatch::state();
  const SpellMatch::Tape tape = game.tape();

  SCOPED_TRACE("after a rejoin");
  game.rejoin();
  EXPECT_EQ(SpellMatch::state(), result);
  game.run(4);
  game.expectAtRest();
  c.check(before);
  // Rejoining restores the effect without consuming a second card on the server.
  EXPECT_EQ(game.backend.count("SpellConsume"), 1);

  SCOPED_TRACE("on the other device");
  // Here the match is seen from the opponent's side, yet state() must give the same string, so it
  // cannot depend on who is watching.
  game.watch(tape);
  game.run(10);
  EXPECT_EQ(game.played("sfxOpponentSpellPlayed"), 1);
  EXPECT_EQ(SpellMatch::state(), result);
  game.expectAtRest();
}

// Guards the other direction: a spell added to the table without a case here fails with its name.
TEST(SpellEffects, OfTheTableAreAllCastHere) {
  const Value spells = backend::Samples::Read("tables/spells.json");
  for (auto [id, spell] : spells.map())
    EXPECT_TRUE(std::ranges::count(effectCases, spell["impact"].text(), &EffectCase::effect))
        << spell["impact"].text() << " has no line among effectCases";
}

// The effect becomes part of the test's name, so each must be unique and made of letters and
// digits.
INSTANTIATE_TEST_SUITE_P(Spells, SpellEffect, testing::ValuesIn(effectCases),
                         [](const auto& info) { return info.param.effect; });
