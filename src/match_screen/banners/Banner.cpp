/*
 * Supplies banners with their shared sounds, texts and pop tweens, which a banner strings into a
 * Sequence and hands to Play() to be cleared away at its end.
 */
#include "match_screen/banners/Banner.h"

#include "core/helpers/SettingHelpers.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Context.h"
#include "data/texts/Localization.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/RoundManager.h"

Sequence Banner::Sting() {
  auto rounds = Context::Get<RoundManager>();
  Sequence steps;
  // Without a RoundManager this is false, and the usual sting plays.
  const bool isLast = rounds && rounds->isFinalRound();
  return TweenHelpers::AppendSound(steps, isLast ? "stingFinalRound" : "stingSwitchingTurns");
}

std::string Banner::WhoseTurn(int playerId) {
  auto players = Context::Get<LocalPlayerManager>();
  const bool mine = !players || players->getPlayer(playerId).isLocallyControlled();
  return localized(mine ? "Your\nTurn" : "Opponent's\nTurn");
}

void Banner::ShowAmbiance(Node& ambiance) {
  ambiance.show(SettingHelpers::settingBool(Setting::BannerAmbiance));
}

// The scale drops to 0 during this call, not when the tween starts, so the part stays unseen while
// earlier steps run.
Tween Banner::PopIn(Node& part) {
  part.setScale(0);
  return Tween::Scale(part, 1, 0.5f).ease(Ease::OutBack);
}

Tween Banner::PopOut(Node& part) { return Tween::Scale(part, 0, 0.5f).ease(Ease::InBack); }

// destroy() comes before the callback, so a callback should not count on the banner.
void Banner::Play(Node& banner, Sequence steps, std::function<void()> callback) {
  steps.then(later(&banner, [&banner, callback] {
    destroy(banner);
    if (callback) callback();
  }));
}
