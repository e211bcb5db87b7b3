/*
 * Shows one spell with its prices and trades copies of it through the server. It borrows the
 * list's card, flies it into its own holder and lets it go on closing, when the list item brings
 * it home. A trade locks the trade area, sends the request and unlocks it on the reply; then
 * either the refusal is explained or the dust flies and the trade is reported.
 */
#include "spells/collection/ModalSpellInteract.h"

#include "base/Utf8.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/MLDisplay.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "economy/shop/ResolveML.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/Server.h"
#include "server/reports/AnalyticsWrapper.h"
#include "social/people/Refusal.h"

static std::string veiled(const std::string& text) {
  std::string marks;
  for (const std::string& element : Utf8::Elements(text))
    marks += Utf8::Trim(element).empty() ? element : "?";
  return marks;
}

void ModalSpellInteract::describe(Class<ModalSpellInteract>& c) {
  using Dialog = ModalSpellInteract;
  c.field("_artHolder", &Dialog::_artHolder).field("_tradeArea", &Dialog::_tradeArea);
  c.field("_buttonBuy", &Dialog::_buttonBuy).field("_buttonSell", &Dialog::_buttonSell);
  c.field("_dustReceiver", &Dialog::_dustReceiver);
  c.operation("tapBuy", &Dialog::tapBuy).operation("tapSell", &Dialog::tapSell);
}

Ref<ModalSpellInteract> ModalSpellInteract::Make(int spellTypeId) {
  auto dialog = openDialog<ModalSpellInteract>("modal/modalSpellInteract");
  dialog->make(spellTypeId);
  return dialog;
}

void ModalSpellInteract::make(int spellTypeId) {
  _typeId = spellTypeId;
  // Creates the row if the player has none, so a spell he never held can be shown too.
  _row = Game::Me->getRowSet("spells").getOrCreate(spellTypeId);
  auto rarity = TypeSelect::Select("rarities", _row->getInt("rarity"));
  _cost = rarity->getOML("cost");
  _payout = rarity->getOML("payout");
  const bool unlocked = _row->getBool("unlocked");
  auto source = std::make_shared<TieInDataSource>(_row);
  source->set("cost", _cost).set("payout", _payout);
  // Set before the dispatch, so the readable description of a locked spell is not the one handed
  // out.
  if (!unlocked) source->set("description", veiled(_row->getString("description")));
  node().need<TieInDispatcher>().dispatch(source);
  _tradeArea->show(unlocked);
  takeInput(true);

  _art = ABAnimation::PGet("puCard");
  after(0.1f, [this] { takeArt(); });
  // A locked spell is not reported as seen, so it can still be marked as new once it is unlocked.
  if (unlocked && !_row->getBool("seen")) Server::LobbySpellSeen{spellTypeId};
}

void ModalSpellInteract::takeArt() {
  // The dialog may have been closed during the short delay, and the card must then stay with the
  // list.
  if (!_art || closing()) return;
  Tween::Scale(_art, 1.2f, 0.3f).ease(Ease::InOutSine);
  Tween::Move(_art, _artHolder->worldPosition(), 0.3f)
      .ease(Ease::InOutSine)
      .then(later(this, [this] {
        // Keeping the world position avoids a jump when the parent changes; the short move then
        // settles the card in the middle of the holder.
        _art->setParent(_artHolder.get(), Keep::World);
        Tween::LocalMove(_art, {}, 0.1f);  // the dialog was still growing when the card took aim
      }));
}

void ModalSpellInteract::close() {
  // A second call would stop the card on its way home.
  if (closing()) return;
  if (_art) {
    // Ends the flight into the holder, which would otherwise pull against the flight back to the
    // list.
    Tween::Stop(_art);
    TransformExtensions::SetCanvasLayer(*_art, CanvasManager::Layer::TopMost, true);
    Tween::Scale(_art, 1, 0.3f);
  }
  MonoModal::close();
}

// --- Trade ---

void ModalSpellInteract::takeInput(bool takes) {
  _tradeArea->need<Group>().interactable = takes;
  // Read again on every call, so selling the last copy leaves the sell button off when the area
  // opens again.
  _buttonSell->setInteractable(_row->getInt("amount") > 0);
}

void ModalSpellInteract::tapBuy() {
  if (!_cost->canAfford()) {
    // Comes back through tapBuy, so the price is checked afresh before anything is sent.
    ResolveML(_cost, later(this, [this] { tapBuy(); }));
    return;
  }
  // Closed until the reply, so a second tap cannot send the same purchase twice.
  takeInput(false);
  Server::SpellBuy(
      _typeId, later(this, [this](const Held<ServerRequest>& reply) { answered(reply, true); }));
}

void ModalSpellInteract::tapSell() {
  if (_row->getInt("amount") <= 0) {
    ModalMessage::Sorry(localized("You do not have any of this power up to sell."));
    return;
  }
  takeInput(false);
  Server::SpellSell(
      _typeId, later(this, [this](const Held<ServerRequest>& reply) { answered(reply, false); }));
}

// The refusal tells what another device has spent or sold.
void ModalSpellInteract::answered(const Held<ServerRequest>& reply, bool bought) {
  takeInput(true);
  std::string why;
  // Cost and amount are read now, not as they were at the tap. If neither explains the refusal,
  // the reason stays empty.
  if (bought && !_cost->canAfford()) why = localized(Localization::ACTION_CANNOT_AFFORD);
  if (!bought && _row->getInt("amount") <= 0)
    why = localized("You do not have any of this power up to sell.");
  if (!toldOfRefusal(reply, false, why)) afterTrade(bought);
}

void ModalSpellInteract::afterTrade(bool bought) {
  // Takes the first token of the price as the whole amount; the animation and the report use the
  // same number.
  const int dust = int((bought ? _cost : _payout)->tokens().at(0)->target());
  const Ref<Node> price =
      (bought ? _buttonBuy : _buttonSell)->node().below<MLDisplay>()->chicklets().at(0)->child(0);
  // Buying sends the dust from the receiver down to the price on the buy button; selling sends it
  // from the sell button's price up to the receiver.
  ABAnimation::Burst_Sprite(Sequence(),
                            bought ? ABAnimation::Anim_ArcDown : ABAnimation::Anim_ArcUp,
                            "sprites/icons/dust", bought ? _dustReceiver : price,
                            bought ? price : _dustReceiver, dust, 0.25f, 0.1f, [](Ref<Node> grain) {
                              destroy(grain);
                              SoundPlayer::PlaySound("sfxSpellDustAllocation");
                            });
  if (bought)
    AnalyticsWrapper::ItemSpent(AnalyticsWrapper::AcquisitionType::Soft, "spell_inventory",
                                float(dust), "6");
  else
    AnalyticsWrapper::ItemAcquired(AnalyticsWrapper::AcquisitionType::Soft, "spell_inventory",
                                   float(dust), "6");
}
