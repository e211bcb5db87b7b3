/*
 * Shows the number of the round on a ribbon, then whose turn it is, and takes everything away
 * again. Make creates the banner and fills it through make, which sets both texts before it builds
 * the one sequence that Banner::Play gets together with the callback.
 */
#include "match_screen/banners/SharedPreRound.h"

#include "core/root/Context.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"
#include "match/turns/RoundManager.h"
#include "match_screen/banners/Banner.h"

void SharedPreRound::describe(Class<SharedPreRound>& c) {
  c.field("_burst", &SharedPreRound::_burst).field("_ambiance", &SharedPreRound::_ambiance);
  c.field("_whoseTurnText", &SharedPreRound::_whoseTurnText)
      .field("_roundText", &SharedPreRound::_roundText);
  c.field("_ribbon", &SharedPreRound::_ribbon);
}

Ref<SharedPreRound> SharedPreRound::Make(std::function<void()> callback) {
  auto banner = Banner::Make<SharedPreRound>("shared/sharedPreRound");
  banner->make(std::move(callback));
  return banner;
}

void SharedPreRound::make(std::function<void()> callback) {
  auto rounds = Context::Get<RoundManager>();
  const int round = rounds ? rounds->currentRound() : 1;
  const bool isLast = round == RoundManager::Rounds;
  _roundText->setText(isLast ? localized("FINAL ROUND!") : localized("Round {0}", {round}));
  // 1 asks for the first turn of the round; SharedPreTurn passes 2.
  _whoseTurnText->setText(Banner::WhoseTurn(1));
  Banner::ShowAmbiance(*_ambiance);
  // The ribbon moves to 220 before the second text pops in. _roundText needs no step of its own,
  // as it rides on the ribbon. An append waits for what precedes it, a join runs along with it.
  Sequence steps = Banner::Sting()
                       .append(Banner::PopIn(*_ribbon))
                       .join(Banner::PopIn(*_burst))
                       .append(Tween::LocalMoveY(_ribbon, 220, 0.5f).ease(Ease::InOutBack))
                       .append(Banner::PopIn(_whoseTurnText->node()))
                       .wait(0.5f)
                       .append(Banner::PopOut(*_ribbon))
                       .join(Banner::PopOut(_whoseTurnText->node()))
                       .join(Banner::PopOut(*_burst))
                       .append(Tween::Scale(_ambiance, 0, 0.25f))
                       .append(Tween::Fade(node().get<Group>(), 0, 0.15f));
  Banner::Play(node(), steps, std::move(callback));
}
