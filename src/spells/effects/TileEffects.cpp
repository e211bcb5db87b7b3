// Spells that add, change, lock and remove tiles.
#include <algorithm>

#include "core/dialogs/ModalMessage.h"
#include "core/helpers/RandomHelpers.h"
#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "match/board/LetterBagManager.h"
#include "match/board/Letters.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/board/TileSlot.h"
#include "match/events/SocketQueue.h"
#include "match/players/Player.h"
#include "match/turns/LocalTurnManager.h"
#include "match_screen/board/SharedTile.h"
#include "spells/casting/SpellImpact.h"
#include "spells/dialogs/ModalPickALetter.h"
#include "spells/moments/SpellMoments.h"
#include "spells/moments/StatePicking.h"

namespace {
LetterBagManager::LetterData drawLetter(const Player& player) {
  return Context::Get<LetterBagManager>()->pick(player, false);
}

// One more place in the rack, with a letter. These are the events of the opening, so it needs no
// call of its own.
class Spell_AddFilledSlots : public SpellImpact {
  void begin() override {
    auto queue = Context::Get<SocketQueue>();
    // Slots count from 0, so the present size is the index of the one to come: with 7 slots it is
    // 7. It must be read before the slot is given.
    int player = caster().playerId(), newSlot = int(caster().tileSlots().size());
    auto drawn = drawLetter(caster());
    // The slot has to exist before the next event puts a tile in it.
    queue->send(SocketQueue::EventCode::GiveTileSlots, Ints{player, 1}, true);
    queue->send(SocketQueue::EventCode::GiveTile, Ints{player, newSlot, drawn.letter, drawn.value},
                true);
    consume();
    done();
  }
};

// Free tiles first; a locked one stays locked for longer.
class Spell_LockOppTilesFor : public SpellImpact {
 public:
  Spell_LockOppTilesFor() {
    answer("lockTileForTurns", &Spell_LockOppTilesFor::lockTileForTurns, Times::AsParameter);
  }

 private:
  void begin() override {
    consume();
    auto tiles = opponent().tilesInHand();
    // Shuffled before the partition, which keeps the order within each group. With one free tile
    // among four and a parameter of 2, the free one and a random locked one are taken.
    RandomHelpers::Shuffle(tiles);
    std::stable_partition(tiles.begin(), tiles.end(),
                          [](const Tile* tile) { return !tile->isLocked(); });
    // Clamped at both ends, so the list can't grow and gain null pointers.
    tiles.resize(size_t(std::clamp(getParameter(0), 0, int(tiles.size()))));
    for (Tile* tile : tiles)
      rpc("lockTileForTurns", {opponent().playerId(), tile->id(), getParameter(1)});
    done();
  }

  void lockTileForTurns(int actorId, int tileId, int turns) {
    // The length is sent along, but it has to agree with the spell's own parameter.
    require(turns == getParameter(1), "turns");
    lock(handTileAt(playerAt(actorId), tileId), turns);
    sound("lock");
  }
};

// The cells below become free again, and the words there shorter.
class Spell_RemoveTiles : public SpellImpact {
 public:
  Spell_RemoveTiles() { answer("clearTile", &Spell_RemoveTiles::clearTile, Times::AsParameter); }

 private:
  void begin() override {
    // Tiles of both players can be chosen, the caster's own included.
    for (int playerId : {1, 2})
      for (Tile* tile : playerAt(playerId).tiles())
        if (tile->played()) _candidates.push_back(tile);
    // Refused before consume(), so the card is not spent on an empty board.
    if (_candidates.empty()) return refuse(localized("There are no tiles on the board yet!"));

    auto picking = toState<StatePicking>();
    picking->instruct();
    picking->pulse(_candidates, 1.1f, 0.2f, Ease::OutQuad);
    ask(getParameter(0));
    consume();
  }

  // Asks for one tile and calls itself for the next, with one pick fewer each time.
  void ask(int picks) {
    state<StatePicking>()->askForTile(_candidates, [this, picks](Tile& tile) {
      rpc("clearTile", {tile.player().playerId(), tile.id()});
      // The same tile can't be offered again in the next round.
      std::erase(_candidates, &tile);
      // With 3 picks and 2 tiles on the board, the second pick leaves none: picks is 2 by then, so
      // the message appears and the spell ends.
      if (picks > 1 && !_candidates.empty()) return ask(picks - 1);
      if (picks > 1) ModalMessage::Sorry(localized("No more tiles on the board!"));
      done();
    });
  }

  void clearTile(int playerId, int tileId) {
    Tile& tile = tileAt(playerAt(playerId), tileId);
    require(tile.played(), "tile, which is not on the board");
    TileMediator::DiscardTile(tile, syncing());
    // The tile is shown after it has been discarded, so DiscardTile must leave the object alive.
    show([&tile] { SpellMoments::Explode(tile); });
  }

  std::vector<Tile*> _candidates;
};

// The caster's device draws, since each has a bag of its own.
class Spell_ReplaceAllTiles : public SpellImpact {
 public:
  Spell_ReplaceAllTiles() { answer("applyReplace", &Spell_ReplaceAllTiles::applyReplace); }

 private:
  void begin() override {
    Arguments data;
    // Goes by slots, not by tiles held, so gaps in the rack are filled as well.
    for (size_t i = 0; i < caster().tileSlots().size(); ++i) {
      auto drawn = drawLetter(caster());
      data.insert(data.end(), {Letters::Text(drawn.letter), drawn.value});
    }
    // Makes a list with one element, the whole of data, because applyReplace takes a single
    // argument. As data is itself an Arguments, plain braces could be read as a copy of it.
    rpc("applyReplace", Arguments(1, data));
    consume();
    done();
  }

  void applyReplace(const Arguments& data) {
    require(data.size() % 2 == 0 && data.size() / 2 <= caster().tileSlots().size(),
            "number of tiles");
    // All letters are checked and gathered before the old hand is thrown away.
    std::vector<std::pair<char16_t, int>> letters;
    for (size_t i = 0; i < data.size(); i += 2) {
      auto* text = data[i].as<std::string>();
      auto* value = data[i + 1].as<int>();
      // Both pointers are tested first, since an argument of another type gives null; the && keeps
      // them from being dereferenced then.
      require(text && value && LetterBagManager::Holds(Letters::First(*text), *value), "letter");
      letters.emplace_back(Letters::First(*text), *value);
    }

    for (Tile* tile : caster().tilesInHand()) {
      TileMediator::DiscardTile(*tile, true);
      if (tile->visual) tile->visual->setTrail(SharedTile::TrailColor::Red);
    }
    // The hand was emptied above, so the letters simply take the slots 0, 1, 2 and so on.
    for (int slot = 0; auto [letter, value] : letters) {
      Tile& tile = caster().giveTile(slot++, letter, value);
      if (tile.visual) tile.visual->setTrail(SharedTile::TrailColor::Green);
      tile.flyHome();
    }
    soundAtOnce("sfxTileShuffle");
  }
};

// Like Spell_ReplaceAllTiles, but for tiles that the caster selects, each new one taking the slot
// of the old.
class Spell_SelectAndReplaceTiles : public SpellImpact {
 public:
  Spell_SelectAndReplaceTiles() { answer("replace", &Spell_SelectAndReplaceTiles::replace); }

 private:
  void begin() override {
    consume();
    auto selecting = toState<StatePicking>();
    auto chosen = later(selecting.get(), [this](const std::vector<Tile*>& tiles) {
      Ints data;
      for (Tile* tile : tiles) {
        auto drawn = drawLetter(caster());
        // Four numbers for each tile: player, tile, letter, value. Player 1 swapping tile 12 for a
        // letter 69 worth 1 gives {1, 12, 69, 1}.
        data.insert(data.end(), {tile->player().playerId(), tile->id(), drawn.letter, drawn.value});
      }
      rpc("replace", {data});
      done();
    });
    selecting->touch().selectMultipleTiles(chosen, caster().tilesInHand(),
                                           localized("Select tiles to replace"));
  }

  void replace(const Ints& data) {
    require(data.size() % 4 == 0, "groups");
    std::vector<Tile*> old;
    for (size_t i = 0; i < data.size(); i += 4) {
      // The caster can replace tiles of their own hand only.
      require(data[i] == caster().playerId(), "player");
      old.push_back(&handTileAt(caster(), data[i + 1]));
      require(LetterBagManager::Holds(data[i + 2], data[i + 3]), "letter");
    }
    // The same tile twice would be discarded twice.
    requireDistinct(old);

    for (size_t i = 0; i < old.size(); ++i) {
      // Read before the tile is discarded, while it still knows its slot.
      int slot = old[i]->slot() ? old[i]->slot()->id() : 0;
      TileMediator::DiscardTile(*old[i], syncing());
      // Tile i belongs to the group that starts at 4 * i: for i = 1 the letter is data[6] and the
      // value data[7].
      Tile& fresh = old[i]->player().giveTile(slot, char16_t(data[4 * i + 2]), data[4 * i + 3]);
      // The new tile flies in from the callback of the old one's explosion. Explosions are 0.15
      // apart, so the third is delayed by 0.3.
      show([tile = old[i], i, &fresh] {
        SpellMoments::Explode(*tile, float(i) * 0.15f, [&fresh] { fresh.flyHome(); });
      });
    }
  }
};

// One tile becomes any letter, at that letter's plain value.
class Spell_Swapsies : public SpellImpact {
 public:
  Spell_Swapsies() { answer("changeTileLetter", &Spell_Swapsies::changeTileLetter); }

 private:
  void begin() override {
    consume();
    toState<StatePicking>()->askForTileInHand(caster(), [this](Tile& tile) { askForLetter(tile); });
  }

  void askForLetter(Tile& tile) {
    // A state of its own for the second question; the one in which the tile was chosen is
    // replaced.
    auto picking = toState<StatePicking>();
    auto dialog = ModalPickALetter::Make(later(picking.get(), [this, &tile](int letterTypeId) {
      if (letterTypeId != ModalPickALetter::NoPick)
        rpc("changeTileLetter", {tile.id(), letterTypeId});
      done();  // also without a letter, or no other card could be cast in this turn
    }));
    // The dialog must not stay open once the picking has been given up. Closed like this, without
    // a letter, it reports NoPick.
    picking->onAbandoned.listen(dialog.get(), [dialog] { dialog->close(); });
  }

  void changeTileLetter(int tileId, int letterTypeId) {
    Tile& tile = handTileAt(caster(), tileId);
    require(bool(TypeSelect::Select("letter_tiles", letterTypeId)), "letter");
    tile.changeLetter(letterTypeId);
    // The letters have changed, so the move is looked at again, except while syncing.
    if (!syncing()) Context::Get<LocalTurnManager>()->scanMove();
    show([this, &tile] {
      // Tested when the effect is shown, not when the letter changes, since a tile may have no
      // visual.
      if (!tile.visual) return;
      tile.visual->explode().append(Tween::Scale(tile.visual->node(), 1, 0.25f));
      SpellMoments::Say(tile, tile.text());
      sound("sfxBurst");
    });
  }
};

// "nn" stands for the two numbers that LockOppTilesFor reads: how many tiles, and for how many
// turns. RemoveTiles reads the number of picks.
const SpellImpact::Kinds tileEffects{
    SpellImpact::KindOf<Spell_AddFilledSlots>("AddFilledSlots"),
    SpellImpact::KindOf<Spell_LockOppTilesFor>("LockOppTilesFor", "nn"),
    SpellImpact::KindOf<Spell_RemoveTiles>("RemoveTiles", "n"),
    SpellImpact::KindOf<Spell_ReplaceAllTiles>("ReplaceAllTiles"),
    SpellImpact::KindOf<Spell_SelectAndReplaceTiles>("SelectAndReplaceTiles"),
    SpellImpact::KindOf<Spell_Swapsies>("Swapsies"),
};
}  // namespace
