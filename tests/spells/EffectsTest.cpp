#include <algorithm>
#include <cstdlib>

#include "core/root/Context.h"
#include "data/tables/TypeRow.h"
#include "match/board/Loot.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/RoundManager.h"
#include "match/words/TurnValidation.h"
#include "spells/Duel.h"

namespace {
using CellKind = GameBoardCell::Special;

// The match just before the cast.
struct Before {
  std::vector<int> mine = Duel::values(Duel::caster()), theirs = Duel::values(Duel::opponent());
  double deadline = Deadline();
  std::vector<CellKind> specials = Specials();

  static double Deadline() { return Clock::App().utc + Context::Get<LocalTurnManager>()->timeLeft(); }
  static std::vector<CellKind> Specials() {
    std::vector<CellKind> all;
    for (GameBoardCell* cell : Duel::board().cells()) all.push_back(cell->special());
    return all;
  }
  std::vector<CellKind> added() const {
    std::vector<CellKind> fresh;
    for (GameBoardCell* cell : Duel::board().cells())
      if (cell->special() != specials[size_t(cell->id())]) fresh.push_back(cell->special());
    return fresh;
  }
};

struct EffectCase {
  std::string effect;
  float highPoint;  // seconds after the last touch
  std::function<void(const Before&)> check;
  std::function<void(Duel&)> choose = {};
};
void PrintTo(const EffectCase& c, std::ostream* out) { *out << c.effect; }

Player& one() { return Duel::caster(); }
Player& two() { return Duel::opponent(); }
template <class Things, class Test>
int howMany(const Things& things, Test test) {
  return int(std::ranges::count_if(things, test));
}
std::vector<int> each(std::vector<int> values, const std::function<int(int)>& change) {
  std::ranges::transform(values, values.begin(), change);
  return values;
}
void expectAWord(const Before&) {
  auto validation = Context::Get<TurnValidation>();
  EXPECT_TRUE(validation->validPlacement() && validation->placedWords().isValidMove());
}

const EffectCase effectCases[] = {
    {"AddRandomStartLocations", 1.2f,
     [](const Before& b) {
       EXPECT_FALSE(b.added().empty());
       EXPECT_EQ(b.added(), std::vector(b.added().size(), CellKind::Start));
     }},
    {"AddSpecialCells", 1.49f,
     [](const Before& b) {
       EXPECT_EQ(howMany(b.added(), [](auto kind) { return kind > CellKind::Start && kind < CellKind::TripleWord; }),
                 3);
     }},
    {"CellBlock", 1.5f, [](auto&) { EXPECT_TRUE(Duel::board().getCell(57).blocked()); },
     [](Duel& duel) { duel.pickCell(57); }},
    {"HideLoot", 1.06f,
     [](auto&) { EXPECT_EQ(howMany(Duel::board().cells(), [](auto* cell) { return bool(cell->loot()); }), 4); }},
    {"HideTrap", 1.1f, [](auto&) { EXPECT_TRUE(Duel::board().getCell(57).isTrapped()); },
     [](Duel& duel) { duel.pickCell(57); }},
    {"Scatter", 0.6f,
     [](const Before& b) {
       EXPECT_TRUE(std::ranges::is_permutation(b.specials, Before::Specials()));
       EXPECT_EQ(Duel::board().getCell(0).special(), CellKind::None);
       EXPECT_EQ(Duel::board().getCell(40).special(), CellKind::Start);
     }},

    {"AddPointsToAllMine", 0.7f,
     [](const Before& b) {
       EXPECT_EQ(Duel::values(one()), each(b.mine, [](int v) { return v + 2; }));
       EXPECT_EQ(Duel::values(two()), b.theirs);
     }},
    {"MultiplyBoth", 0.9f,
     [](const Before& b) {
       EXPECT_EQ(Duel::values(one()), each(b.mine, [](int v) { return 2 * v; }));
       EXPECT_EQ(Duel::values(two()), each(b.theirs, [](int v) { return 2 * v; }));
       EXPECT_EQ(Duel::tile(one(), 'C').value(), 3);
     }},
    {"SetAllTileValues", 0.6f, [](auto&) { EXPECT_EQ(Duel::values(one()), std::vector(7, 5)); }},
    {"SetTileValue", 0.4f, [](auto&) { EXPECT_EQ(Duel::tile(one(), 'S').value(), 6); },
     [](Duel& duel) { duel.pick(Duel::tile(one(), 'S')); }},

    {"AddTime", 5.2f, [](const Before& b) { EXPECT_NEAR(Before::Deadline(), b.deadline + 30, 1); }},
    {"StealTime", 5.2f,
     [](const Before& b) {
       EXPECT_NEAR(Before::Deadline(), b.deadline + 15, 1);
       EXPECT_EQ(two().popTimePenalty(), 15);
     }},
    {"SetTurnDuration", 5.6f,
     [](const Before& b) {
       EXPECT_NEAR(Before::Deadline(), b.deadline, 1);
       EXPECT_EQ(Context::Get<RoundManager>()->baseTurnDuration(), 45);
     }},

    {"LockAllOppSpells", 0.6f,
     [](auto&) { EXPECT_EQ(howMany(two().spells(), [](auto* spell) { return spell->lockedForTurns == 2; }), 3); }},
    {"RandomSpellSwap", 2,
     [](auto&) {
       EXPECT_EQ(&Duel::card(), one().spells().back());
       EXPECT_TRUE(Duel::card().freebie && !Duel::card().casted);
     }},
    {"SpellCopy", 2, [](auto&) { EXPECT_EQ(Duel::card().typeId, Duel::TypeOf("RandomSpellSwap")); },
     [](Duel& duel) { duel.pick(*two().spells().at(2)); }},

    {"BestOfBoth", 0.2f,
     [](auto&) {
       EXPECT_EQ(Duel::rack(one()), "HELPING");
       EXPECT_EQ(Duel::rack(two()), "SRUNDOG");
     },
     [](Duel& duel) { duel.touch("sharedBestOfBoth/body/switch"); }},
    {"Theft", 0.15f,
     [](auto&) {
       EXPECT_EQ(Duel::rack(one()), ".OGSRUNL");
       EXPECT_EQ(Duel::rack(two()), "HE.PING");
     },
     [](Duel& duel) { duel.pick(Duel::tile(two(), 'L')); }},
    {"RandomTileSwap", 0.3f,
     [](auto&) {
       auto wasTheirs = [](const Tile* tile) { return tile->id() >= 7; };  // after three played and four kept
       EXPECT_EQ(howMany(one().tilesInHand(), wasTheirs), 3);
       EXPECT_EQ(Duel::rack(two()).find('.'), std::string::npos);
       EXPECT_NE(Duel::rack(two()), "HELPING");
     }},

    {"AddFilledSlots", 1.2f,
     [](auto&) {
       EXPECT_EQ(one().tileSlots().size(), 8u);
       EXPECT_NE(Duel::rack(one()).back(), '.');
     }},
    {"LockOppTilesFor", 0.6f, [](auto&) { EXPECT_EQ(howMany(two().tiles(), &Tile::isLocked), 2); }},
    {"RemoveTiles", 0.2f, [](auto&) { EXPECT_FALSE(Duel::board().getCell(39).tile()); },
     [](Duel& duel) { duel.pick(Duel::tile(one(), 'C')); }},
    {"ReplaceAllTiles", 0.2f,
     [](auto&) {
       EXPECT_EQ(howMany(one().tiles(), &Tile::discarded), 7);
       EXPECT_EQ(Duel::rack(one()).find('.'), std::string::npos);
     }},
    {"SelectAndReplaceTiles", 0.3f,
     [](auto&) {
       EXPECT_EQ(howMany(one().tiles(), &Tile::discarded), 2);
       EXPECT_EQ(Duel::rack(one()).find('.'), std::string::npos);
     },
     [](Duel& duel) {
       duel.pick(Duel::tile(one(), 'D'));
       duel.pick(Duel::tile(one(), 'U'));
       duel.touch("sharedSelectMultipleTiles/done");
     }},
    {"Swapsies", 0.35f,
     [](auto&) {
       EXPECT_EQ(Duel::board().getCell(Duel::LaidD).tile()->text(), "Q");
       EXPECT_EQ(Duel::tile(one(), 'Q').value(), 10);
     },
     [](Duel& duel) {
       duel.pick(Duel::tile(one(), 'D'));
       duel.run(1);
       duel.tap(duel.node("modalPickALetter/body/letters").child('Q' - 'A')->toScreen());
     }},

    {"SuggestBestMove", 1.5f, expectAWord},
    {"SuggestAMove", 1.5f, expectAWord},
};

class SpellEffect : public testing::TestWithParam<EffectCase> {
 protected:
  // With PICTURES set, for whoever wants to look.
  void look(const std::string& moment) {
    if (std::getenv("PICTURES")) duel.picture("spell_" + GetParam().effect + "_" + moment + ".png");
  }

  Duel duel;
};
}  // namespace

TEST_P(SpellEffect, IsTheSameWhenCastWhenReplayedAndOnTheOtherDevice) {
  const EffectCase& c = GetParam();
  duel.host({c.effect});
  Before before;
  Spell& spell = Duel::card();
  bool computerMayHoldIt = spell.type->getInt("active") == 1;
  EXPECT_FALSE(computerMayHoldIt && (c.choose || spell.type->getInt("ai") == 0));
  duel.drag(spell);
  if (c.choose) {
    duel.run(3);
    look("choice");
    c.choose(duel);
  }
  duel.run(c.highPoint);
  look("cast");
  duel.run(10 - c.highPoint);

  EXPECT_TRUE(spell.casted);
  EXPECT_EQ(duel.backend.row(duel.me(), "spells", std::to_string(spell.typeId))["amount"], 1);
  duel.expectAtRest();
  c.check(before);
  const std::string result = Duel::state();
  const Duel::Tape tape = duel.tape();

  SCOPED_TRACE("after a rejoin");
  duel.rejoin();
  EXPECT_EQ(Duel::state(), result);
  duel.run(4);
  duel.expectAtRest();
  c.check(before);
  EXPECT_EQ(duel.backend.count("SpellConsume"), 1);

  SCOPED_TRACE("on the other device");
  duel.watch(tape);
  duel.run(10);
  EXPECT_EQ(Duel::state(), result);
  duel.expectAtRest();
}

INSTANTIATE_TEST_SUITE_P(Spells, SpellEffect, testing::ValuesIn(effectCases),
                         [](const auto& info) { return info.param.effect; });
