// Spells that act on spells.
#include <algorithm>

#include "base/Sorted.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "match/players/Player.h"
#include "spells/cards/SharedSpell.h"
#include "spells/cards/SharedSpellQuickInfo.h"
#include "spells/casting/SpellImpact.h"
#include "spells/casting/SpellMediator.h"
#include "spells/casting/SpellSlot.h"
#include "spells/moments/StatePicking.h"

namespace {
// Locks the spells that the opponent holds, with parameter 0 as the length.
class Spell_LockAllOppSpells : public SpellImpact {
 public:
  Spell_LockAllOppSpells() { answer("lockBoosters", &Spell_LockAllOppSpells::lockBoosters); }
  bool isCastable() const override {
    // all_of is true for an empty range, so an opponent without spells makes this uncastable too.
    // One uncast spell is enough to allow it.
    return !std::ranges::all_of(opponent().spells(), &Spell::casted);
  }

 private:
  void begin() override {
    // Refusing comes before rpc and consume(), so a vain cast neither locks anything nor uses up
    // the card.
    if (!isCastable()) {
      return refuse(localized("You opponent doesn't have any uncasted spells!\nCannot use this."));
    }
    rpc("lockBoosters");
    consume();
    done();
  }

  void lockBoosters() {
    for (Spell* theirs : opponent().spells()) lock(*theirs, getParameter(0));
    sound("lock");
  }
};

// Leaves a free card in the place of its own.
class CardExchange : public SpellImpact {
 protected:
  // Callers send a slot's id, and it is used here as an index, so ids must equal positions in
  // spellSlots(). A negative id becomes huge as a size_t and fails the check.
  SpellSlot& slotFor(int slotId, int typeId) const {
    require(size_t(slotId) < caster().spellSlots().size(), "slot");
    require(bool(TypeSelect::Select("spells", typeId)), "type of spell");
    return *caster().spellSlots()[size_t(slotId)];
  }

  // The slot should be empty by now: both callers take the old card out first.
  void deal(int typeId, SpellSlot& slot) {
    caster().spellToSlot(typeId, &slot, true,
                         syncing() ? Spell::DrawReason::Default : Spell::DrawReason::Spell);
    soundAtOnce("sfxCardMeet");
  }
};

// The caster's device draws the new card and sends its type, so the handler has nothing random in
// it.
class Spell_RandomSpellSwap : public CardExchange {
 public:
  Spell_RandomSpellSwap() { answer("doSwap", &Spell_RandomSpellSwap::doSwap); }

 private:
  void begin() override {
    consume();
    // If nothing can be drawn no call is sent and the slot is left alone, but the card is spent
    // and done() still runs.
    if (auto drawn = TypeSelect::Select("spells")->weightedRandom("weight"))
      rpc("doSwap", {drawn->id(), spell().slot->id()});
    done();
  }

  void doSwap(int typeId, int slotIndex) {
    SpellSlot& slot = slotFor(slotIndex, typeId);
    if (slot.spell)
      // Its card is whirling off, and does not come back.
      SpellMediator::RemoveFromSlot(*slot.spell);
    deal(typeId, slot);
  }
};

class Spell_SpellCopy : public CardExchange {
 public:
  Spell_SpellCopy() { answer("copySpell", &Spell_SpellCopy::copySpell); }

 private:
  static constexpr int LookingGlass = 34, Joker = 23;  // two mirrors could copy each other for ever

  // Collects the candidates first, because with none of them the spell must be refused before
  // consume().
  void begin() override {
    std::vector<Spell*> candidates;
    for (SpellSlot* slot : opponent().spellSlots())
      if (slot->spell) candidates.push_back(slot->spell);
    if (candidates.empty()) {
      return refuse(localized("You opponent doesn't have any spells!\nCannot use this."));
    }

    consume();
    auto picking = toState<StatePicking>();
    picking->instruct(localized("Pick a Spell"));
    layOut(candidates, *picking);
    // The slot's id is copied into the callback now, so the pick does not depend on what
    // spell().slot is later.
    picking->touch().selectSpell(later(picking.get(),
                                       [this, slotId = spell().slot->id()](Spell* picked) {
                                         rpc("copySpell", {slotId, picked->typeId});
                                         done();
                                       }),
                                 candidates);
  }

  // Takes the cards by value, since it filters and sorts them; the candidates offered for
  // selection stay as they were.
  static void layOut(std::vector<Spell*> cards, StatePicking& picking) {
    // Indexed by the number of cards: two go to -3.5 and 3.5. From four on there is no row, and
    // the cards stay where they are.
    static const std::vector<float> places[]{{}, {0}, {-3.5f, 3.5f}, {-3.5f, 0, 3.5f}};
    std::erase_if(cards, [](const Spell* card) { return !card->visual; });
    if (cards.size() >= std::size(places)) return;
    auto x = [](const Spell* card) { return card->visual->node().worldPosition().x; };
    // Sorted from left to right, so the leftmost card gets the leftmost place.
    cards = sorted(cards, [x](const Spell* a, const Spell* b) { return x(a) < x(b); });

    for (size_t i = 0; i < cards.size(); ++i) {
      Spell* card = cards[i];
      card->visual->flyTo({places[cards.size()][i], 0, -2}).then(later(&picking, [card, &picking] {
        card->visual->turnFaceUp();
        picking.keep(SharedSpellQuickInfo::Make(*card)->node());
      }));
      // Undoes the flight and the turning once the picking is left, whichever card was chosen.
      picking.onLeft.listen(card->visual.get(), [card] {
        card->visual->moveToHome();
        card->visual->turnToRest();
      });
    }
  }

  void copySpell(int slotId, int typeId) {
    // Replaced in the handler and before slotFor, so a call with 34 is checked and dealt as 23.
    if (typeId == LookingGlass) typeId = Joker;
    SpellSlot& slot = slotFor(slotId, typeId);
    if (slot.spell) SpellMediator::Discard(*slot.spell);
    deal(typeId, slot);
  }
};

// LockAllOppSpells is the one spell here that reads a parameter.
const SpellImpact::Kinds cardEffects{
    SpellImpact::KindOf<Spell_LockAllOppSpells>("LockAllOppSpells", "n"),
    SpellImpact::KindOf<Spell_RandomSpellSwap>("RandomSpellSwap"),
    SpellImpact::KindOf<Spell_SpellCopy>("SpellCopy"),
};
}  // namespace
