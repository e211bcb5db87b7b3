// Spells that change the cells of the board.
#include <algorithm>

#include "core/dialogs/ModalMessage.h"
#include "core/helpers/RandomHelpers.h"
#include "data/texts/Localization.h"
#include "match/board/GameBoard.h"
#include "match/board/Loot.h"
#include "spells/casting/SpellImpact.h"
#include "spells/moments/SpellMoments.h"
#include "spells/moments/StatePicking.h"

namespace {
using Special = GameBoardCell::Special;

// The cell is captured by reference and must outlive the animation. Its visual is looked up when
// the Action runs, not when it is made.
Action revealSpecial(GameBoardCell& cell) {
  return [&cell] { cell.visual->revealSpecial(); };
}

// Further cells on which a word may begin that touches no other.
class Spell_AddRandomStartLocations : public SpellImpact {
 public:
  Spell_AddRandomStartLocations() {
    // The string ties sender and handler together: begin has to use the same one in rpc. One cast
    // sends it once for each chosen cell.
    answer("addStartLocation", &Spell_AddRandomStartLocations::addStartLocation,
           Times::AsParameter);
  }

 private:
  void begin() override {
    consume();
    // chooseCells runs once, before the first call goes out, so a cell that becomes a start during
    // the loop can't change the rest of the choice.
    for (GameBoardCell* cell : chooseCells(getParameter(0))) rpc("addStartLocation", {cell->id()});
    done();
  }

  // Away from the words if that can be, else at least not on loot.
  GameBoard::Cells chooseCells(int count) const {
    // Asking for as many cells as the board has gives the sort every candidate to rank, not just a
    // sample.
    auto cells = board().findRandomCellsWithNoSpecial(int(board().cells().size()));
    // Rank 0 touches no played tile, 1 touches one but has no loot, 2 has both. The sort is
    // stable, so the random order survives within a rank: with ranks 2, 0, 1, 0 and a count of 3,
    // both zeros and the 1 are kept.
    std::ranges::stable_sort(cells, {}, [](const GameBoardCell* cell) {
      return !cell->touchesPlayedTile() ? 0 : !cell->loot() ? 1 : 2;
    });
    // A count of 5 with 3 candidates gives 3. Without the max, a count of -1 would turn into a
    // huge size_t and keep them all.
    cells.resize(std::min(cells.size(), size_t(std::max(count, 0))));
    return cells;
  }

  void addStartLocation(int cellId) {
    GameBoardCell& cell = cellAt(cellId);
    // A start must not overwrite a bonus.
    require(!cell.hasMultiplier(), "cell, which has a bonus");
    cell.setSpecial(Special::Start, syncing());
    show([&cell] { SpellMoments::DropOn(cell, {.settled = revealSpecial(cell)}); });
  }
};

// All but triple words, which would be too much for a card.
class Spell_AddSpecialCells : public SpellImpact {
 public:
  Spell_AddSpecialCells() {
    answer("setSpecial", &Spell_AddSpecialCells::setSpecial, Times::AsParameter);
  }

 private:
  // The draw in begin and the check in setSpecial both go by these bounds, so the order of the
  // values in Special decides which kinds can fall.
  static constexpr int Weakest = int(Special::DoubleLetter), Strongest = int(Special::DoubleWord);

  void begin() override {
    int seq = 0;
    // The + 1 is there because the upper bound of Random is taken as exclusive; Strongest itself
    // should be drawn too.
    for (GameBoardCell* cell : board().findRandomCellsWithNoSpecial(getParameter(0)))
      rpc("setSpecial", {cell->id(), RandomHelpers::Random(Weakest, Strongest + 1), seq++});
    consume();
    done();
  }

  void setSpecial(int cellId, int specialType, int seq) {
    GameBoardCell& cell = cellAt(cellId);
    require(specialType >= Weakest && specialType <= Strongest, "kind of cell");
    // A negative seq becomes huge as a size_t, so this one comparison turns down -1 as well as
    // numbers past the end.
    require(size_t(seq) < board().cells().size(), "place in the row");
    require(cell.special() == Special::None, "cell, which is special");
    cell.setSpecial(Special(specialType), syncing());
    // seq spaces out the falls: the cell with seq 3 starts after a delay of 1.5.
    show([&cell, seq] {
      SpellMoments::DropOn(
          cell, {.height = 30, .delay = float(seq) * 0.5f, .landed = revealSpecial(cell)});
    });
  }
};

// A wall: nobody can lay a tile there for some turns.
class Spell_CellBlock : public SpellImpact {
 public:
  Spell_CellBlock() { answer("blockCell", &Spell_CellBlock::blockCell); }

 private:
  void begin() override {
    auto picking = toState<StatePicking>();
    picking->instruct(localized("Pick a Cell"));
    picking->pulseEmptyCells();
    // ask() looks up the StatePicking, so the state has to be entered first.
    ask();
    consume();
  }

  void ask() {
    state<StatePicking>()->askForCell([this](GameBoardCell& cell) {
      if (cell.special() == Special::Start) {
        ModalMessage::Sorry(localized("You cannot block a start cell!"));
        // A start cell costs nothing but the message: the player is asked again, and done() waits
        // until a cell has been accepted.
        return ask();
      }
      rpc("blockCell", {cell.id()});
      done();
    });
  }

  void blockCell(int cellId) {
    GameBoardCell& cell = cellAt(cellId);
    require(cell.special() != Special::Start, "cell, where words begin");
    // The call carries just the cell. How long it is blocked, and the text, come from the spell's
    // own parameters.
    cell.setBlockedTurns(getParameter(0), getParameter<std::string>(1));
  }
};

// Each parameter is the kind of one piece of loot, so their number is also the number of cells
// wanted.
class Spell_HideLoot : public SpellImpact {
 public:
  Spell_HideLoot() { answer("hideLoots", &Spell_HideLoot::hideLoots); }

 private:
  void begin() override {
    auto cells = board().findCellsForHiding(int(parameters().size()));
    Ints data;
    // Builds one flat list of cell and kind: cells 12 and 40 with parameters 2 and 5 give {12, 2,
    // 40, 5}. If there are fewer cells than parameters, the last parameters are left out.
    for (size_t i = 0; i < std::min(cells.size(), parameters().size()); ++i)
      data.insert(data.end(), {cells[i]->id(), getParameter(i)});
    rpc("hideLoots", {data});
    consume();
    done();
  }

  void hideLoots(const Ints& data) {
    require(data.size() % 2 == 0 && data.size() / 2 <= parameters().size(), "pairs");
    // This pass only checks and the next one changes the board, so a bad pair at the end is met
    // before any loot has been laid.
    for (size_t i = 0; i < data.size(); i += 2) {
      // The result is dropped; the call makes sure that each id is looked up in this pass.
      cellAt(data[i]);
      require(data[i + 1] >= 0 && data[i + 1] <= int(Loot::LootType::PuzzlePiece), "kind of loot");
    }
    for (size_t i = 0; i < data.size(); i += 2) {
      GameBoardCell& cell = cellAt(data[i]);
      cell.setLoot(std::make_shared<Loot>(Loot::LootType(data[i + 1])), syncing());
      show([&cell, i] {
        // i goes up by two, so i / 2 is the number of the pair: i = 4 is the third one, with a
        // delay of 0.2.
        SpellMoments::DropOn(cell, {.delay = float(i / 2) * 0.1f,
                                    .settled = [&cell] { cell.visual->revealLoot(); }});
      });
    }
  }
};

// Both see it fall, and then nothing more: whoever remembers the cell is safe from it.
class Spell_HideTrap : public SpellImpact {
 public:
  Spell_HideTrap() { answer("hideTrap", &Spell_HideTrap::hideTrap); }

 private:
  void begin() override {
    // Used up before the cell is picked, unlike Spell_CellBlock, where consume() comes after the
    // asking.
    consume();
    auto picking = toState<StatePicking>();
    picking->instruct(localized("Pick a Cell"));
    picking->pulseEmptyCells();
    picking->askForCell([this](GameBoardCell& cell) {
      rpc("hideTrap", {cell.id()});
      done();
    });
  }

  void hideTrap(int cellId) { cellAt(cellId).hideTrap(); }
};

// All bonus cells move elsewhere.
class Spell_Scatter : public SpellImpact {
 public:
  Spell_Scatter() { answer("moveSpecial", &Spell_Scatter::moveSpecial); }

 private:
  void begin() override {
    consume();
    Ints sources, destinations, pairs;
    for (GameBoardCell* cell : board().cells()) {
      // A cell under a played tile neither gives nor takes a bonus.
      if (cell->hasPlayedTile()) continue;
      if (cell->hasMultiplier()) sources.push_back(cell->id());
      const bool isPlain = cell->special() == Special::None && !cell->loot() && !cell->blocked();
      if (isPlain) destinations.push_back(cell->id());
    }
    // Shuffling one of the lists is enough to make the pairs random. The sources stay in the order
    // of the board.
    RandomHelpers::Shuffle(destinations);
    // Sources 7 and 9 with destinations 30 and 4 give {7, 30, 9, 4}. With 5 sources and 3
    // destinations the last two bonuses stay where they are.
    for (size_t i = 0; i < std::min(sources.size(), destinations.size()); ++i)
      pairs.insert(pairs.end(), {sources[i], destinations[i]});
    rpc("moveSpecial", {pairs});
    done();
  }

  void moveSpecial(const Ints& pairs) {
    require(pairs.size() % 2 == 0, "pairs");
    // All pairs are checked before the first bonus moves.
    for (size_t i = 0; i < pairs.size(); i += 2) {
      require(cellAt(pairs[i]).hasMultiplier(), "cell, which has no bonus");
      require(cellAt(pairs[i + 1]).special() == Special::None, "cell, which is special");
    }
    sound("sfxSwoosh");
    for (size_t i = 0; i < pairs.size(); i += 2) {
      GameBoardCell &from = cellAt(pairs[i]), &to = cellAt(pairs[i + 1]);
      // Read before the source is cleared, or None would be carried over.
      Special special = from.special();
      from.setSpecial(Special::None, syncing());
      to.setSpecial(special, syncing());
      show([&from, &to, i] { SpellMoments::CarrySpecial(from, to, float(i / 2) * 0.05f); });
    }
  }
};

// The last string fits the way parameters are read: "nt" goes with the int at 0 and the
// std::string at 1 in blockCell. HideLoot gives none, as it goes by parameters().size().
const SpellImpact::Kinds boardEffects{
    SpellImpact::KindOf<Spell_AddRandomStartLocations>("AddRandomStartLocations", "n"),
    SpellImpact::KindOf<Spell_AddSpecialCells>("AddSpecialCells", "n"),
    SpellImpact::KindOf<Spell_CellBlock>("CellBlock", "nt"),
    SpellImpact::KindOf<Spell_HideLoot>("HideLoot"),
    SpellImpact::KindOf<Spell_HideTrap>("HideTrap"),
    SpellImpact::KindOf<Spell_Scatter>("Scatter"),
};
}  // namespace
