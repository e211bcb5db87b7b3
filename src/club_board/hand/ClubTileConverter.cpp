/*
 * Draws a new tile for the player's hand at a press. press locks the button, then draw picks the
 * first way that is open: a token through convert, an advertisement through watchAd, else the
 * notice of a full hand or an offer of tokens. Each way has to lead to enable in the end, or the
 * button stays locked. updateCounter shows which way is next and follows changes of tokens, tiles
 * and advertisements.
 */
#include "club_board/hand/ClubTileConverter.h"

#include "club_board/board/ClubBoardSlots.h"
#include "club_board/hand/SharedClubMaxTiles.h"
#include "club_board/words/ClubTurnValidation.h"
#include "core/helpers/FormatHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "economy/ads/AdPlacement.h"
#include "economy/ads/AdPlayer.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "economy/shop/ResolveML.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/SpriteRenderer.h"
#include "engine/ui/Text.h"
#include "engine/ui/TouchEvent.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/Server.h"
#include "server/reports/AnalyticsWrapper.h"
#include "social/people/Refusal.h"

static constexpr int tileAdPlacement = 1;  // row of its design table

int ClubTileConverter::Tokens() { return Game::Me->amountOf(Currency::ClubTiles); }

// Counted by the rows and not by the tiles in slots, so units that wait without a tile fill the
// hand too.
static bool handHasRoom() { return ClubBoardSlots::HandTotal() < ClubBoardSlots::HandMaximum(); }

void ClubTileConverter::describe(Class<ClubTileConverter>& c) {
  c.field("_displayText", &ClubTileConverter::_displayText)
      .field("_image", &ClubTileConverter::_image);
  c.field("_adIcon", &ClubTileConverter::_adIcon);
}

void ClubTileConverter::init() {
  Node* screen = Game::Context().get();  // all listening ends with it
  const Action update = later(this, [this] { updateCounter(); });
  // Until the placement is fetched _ap is empty, and adCanPay answers no.
  AdPlayer::WhenReady(screen, later(this, [=, this] {
                        _ap = AdPlayer::GetPlacement(tileAdPlacement);
                        if (!_ap) return;
                        _ap->onAdAvailable.listen(screen, update);
                        update();
                      }));
  for (const char* rows : {"currencies", "letter_tiles"})
    Game::Me->getRowSet(rows).OnFrameAfterChange.listen(screen, update);
  auto validation = Context::Get<ClubTurnValidation>();
  validation->beforeSubmitted.listen(this, [this] { disable(); });
  // The hand is counted by its rows, which wait until the reward's coins have flown.
  validation->onSubmitted.listen(
      this, [this] { ServerRequest::AfterProcessing(later(this, [this] { enable(); })); });
  // init runs again for each main screen, so a lock left from the last one is lifted here.
  enable();
  update();
}

void ClubTileConverter::setDisabled(bool disabled) {
  _disabled = disabled;
  Tween::Fade(_image, disabled ? 0.5f : 1, 0.05f);
}

bool ClubTileConverter::adCanPay() const { return _ap && _ap->isAvailable(); }

bool ClubTileConverter::paidByAd() const { return Tokens() <= 0 && handHasRoom() && adCanPay(); }

void ClubTileConverter::updateCounter() {
  constexpr int mostBehindSign = 99;  // there is little room
  const std::string count = FormatHelpers::NumberToHuman(
      std::to_string(Tokens()), FormatHelpers::NumberToHumanFormat::Condensed);
  // With 5 tokens the text is "x5", with 99 "x99"; from 100 on the count stands without its sign.
  // When an advertisement pays, the icon replaces the text.
  _displayText->setText(paidByAd() ? "" : Tokens() > mostBehindSign ? count : "x" + count);
  _adIcon->show(paidByAd());

  // The running pulse is stopped first, or repeated updates would pile up endless loops on one
  // node.
  Tween::Stop(&node());
  if (handHasRoom() && Tokens() > 0) {
    node().setScale(1);
    Tween::Scale(node(), 1.1f, 1).ease(Ease::InOutQuad).loops(-1, Loop::Yoyo);
  } else {
    Tween::Scale(node(), 1, 1);
  }
  onUpdated();
}

bool ClubTileConverter::touch(const TouchEvent& event) {
  if (event.kind != TouchEvent::Down) return false;
  press();
  return true;
}

// Disabled from then on until the tile is there, or the player has given up.
void ClubTileConverter::press() {
  if (_disabled) return;
  disable();
  draw();
}

void ClubTileConverter::draw() {
  if (handHasRoom() && Tokens() > 0) return convert();
  if (handHasRoom() && adCanPay()) return watchAd();
  SoundPlayer::PlaySound("sfxClubTileBuzzer");
  const Action giveUp = later(this, [this] { enable(); });
  // A full hand is told of before tokens are offered, since a token couldn't be turned into a tile
  // then.
  if (!handHasRoom()) {
    SharedClubMaxTiles::Over(node(), giveUp);
    return;
  }
  // Asks for an amount of at least 1 in row "4" of "currencies". Once that is met, draw runs again
  // under the same lock and can convert at once.
  const Map oneToken{{"type", "cell"},     {"rowSet", "currencies"}, {"rowKey", "4"},
                     {"column", "amount"}, {"operator", ">="},       {"target", 1}};
  ResolveML(OstrandML::Make(List{Value(oneToken)}), later(this, [this] { draw(); }), giveUp);
}

void ClubTileConverter::convert() {
  SoundPlayer::PlaySound("sfxClubTileClick");
  Server::ClubTileConvert(later(this, [this](const auto& reply) {
    if (!toldOfRefusal(reply))
      AnalyticsWrapper::ItemAcquired(AnalyticsWrapper::AcquisitionType::Soft, "club_screen", 1,
                                     "4");
    enable();
  }));
}

void ClubTileConverter::watchAd() {
  // The result of the viewing isn't looked at: however it ended, the button is unlocked. The
  // reward comes separately, through rewarded.
  auto ended = [this](AdPlayer::ViewResult) {
    enable();
    updateCounter();
  };
  // Captures nothing of the button, so the reward can be shown even if the button is gone by then.
  auto rewarded = [](const Held<ServerRequest>& reply) {
    if (reply->code() != 1) return;
    auto payout = TypeSelect::Select("ad_placements", tileAdPlacement)->getOML("payout");
    // The main screen opens those.
    const bool packs = payout->asArray().at(0)["rowSet"] == "spell_packs";
    if (!packs) ModalItemsReceived::Deliver(*reply, payout);
  };
  _ap->play(later(this, ended), rewarded);
}
