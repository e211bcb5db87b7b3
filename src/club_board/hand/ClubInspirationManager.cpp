/*
 * Sells and opens the list of words for the hand. The column "club_inspire_credit" of the personal
 * row decides between StateBought and StateBuyable, and updates of that row lead through
 * determineState. A tap opens the list when it is bought; otherwise it buys, or goes through
 * ResolveML first when the player can't afford the price. buy and animateBuy keep the board's
 * input off in between, so each way out of them has to turn it on again.
 */
#include "club_board/hand/ClubInspirationManager.h"

#include "base/Utf8.h"
#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardManager.h"
#include "club_board/board/ClubTile.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/MLDisplay.h"
#include "data/expressions/OstrandML.h"
#include "data/rows/OstrandRow.h"
#include "economy/shop/ResolveML.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "presentation/motion/Sparkles.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/Server.h"
#include "social/people/Refusal.h"
#include "spells/hint/ModalInspiration.h"

class ClubInspirationManager::StateBought : public MonoState {
  void enter(const Map&) override {
    auto m = machine<ClubInspirationManager>();
    m->_puncher.rewind();
    // Delay and fade together take 0.5, the same time that animateBuy lets the price rise and
    // stand.
    Tween::Fade(m->_priceArea->get<Group>(), 0, 0.25f).delay(0.25f);
  }
};

class ClubInspirationManager::StateBuyable : public MonoState {
  void enter(const Map&) override {
    auto m = machine<ClubInspirationManager>();
    m->_priceText->hide();
    // Undoes the rise to 140 that animateBuy left behind.
    m->_priceArea->setAnchored({});
    Tween::Fade(m->_priceArea->get<Group>(), 1, 0.2f);
    m->_puncher.play();
  }
};

void ClubInspirationManager::describe(Class<ClubInspirationManager>& c) {
  using M = ClubInspirationManager;
  c.field("_buttonInspire", &M::_buttonInspire)
      .field("_sparkleArt", &M::_sparkleArt)
      .field("_price", &M::_price);
  c.field("_priceText", &M::_priceText).field("_priceArea", &M::_priceArea);
  c.operation("tapInspire", &M::tapInspire).states<StateBought, StateBuyable>();
}

void ClubInspirationManager::start() {
  twinkle(_sparkleArt);
  _puncher = Sequence().wait(30).append(Tween::Shake(_buttonInspire->node(), 1, 5)).loops(-1);
  _price->show(SettingHelpers::settingOML(Setting::HintCost));
  Game::Me->personal()->onUpdate.listen(this, [this](OstrandRow&) { determineState(); });
  determineState();
  auto followHand = [this] { _buttonInspire->setInteractable(ClubBoardSlots::HandTotal() > 0); };
  Game::Me->getRowSet("letter_tiles").OnFrameAfterChange.listen(this, followHand);
  // The listener hears of changes alone, so the button's first state is set by hand.
  followHand();
}

void ClubInspirationManager::determineState() {
  const bool bought = Game::Me->personal()->getBool("club_inspire_credit");
  // A state already held isn't entered again, so updates of other columns don't restart its
  // tweens.
  if (bought && !state<StateBought>()) toState<StateBought>();
  if (!bought && !state<StateBuyable>()) toState<StateBuyable>();
}

void ClubInspirationManager::tapInspire() {
  if (state<StateBought>()) return openInspire();
  // After ResolveML the tap runs again from its start, so a credit that has come meanwhile opens
  // the list without a second payment.
  auto price = SettingHelpers::settingOML(Setting::HintCost);
  if (price->canAfford())
    buy();
  else
    ResolveML(price, later(this, [this] { tapInspire(); }));
}

// Refused when the player's other device has spent the hints, or bought this one: the rows that
// come then tell.
void ClubInspirationManager::buy() {
  Context::Get<ClubBoardManager>()->setInputActive(false);
  Server::ClubInspireUnlock(later(this, [this](const auto& reply) {
    // Code 1 is success; input then stays off until the animation ends.
    if (reply->code() == 1) return animateBuy();
    Context::Get<ClubBoardManager>()->setInputActive(true);
    if (state<StateBought>())
      openInspire();
    else
      toldOfRefusal(reply);
  }));
}

// Input comes back at its end: a tap before that would open the list twice.
void ClubInspirationManager::animateBuy() {
  _priceText->show();
  SoundPlayer::PlaySound("sfxInspireCredits");
  Tween::AnchoredY(_priceArea, 140, 0.25f);
  after(0.5f, [this] {
    _priceText->hide();
    Context::Get<ClubBoardManager>()->setInputActive(true);
    openInspire();
  });
}

void ClubInspirationManager::openInspire() {
  const auto board = ClubBoardManager::Board();
  // The credit or the board may be gone by the time a delayed call arrives here.
  if (!state<StateBought>() || !board) return;
  std::string letters;
  // Letters laid on cells but not yet submitted are still in tilesHand, so they count too.
  for (const ClubTile* tile : board->tilesHand) letters += Utf8::Upper(tile->letter);
  ModalInspiration::Make(letters, SettingHelpers::settingInt(Setting::ClubHintWordMin));
}
