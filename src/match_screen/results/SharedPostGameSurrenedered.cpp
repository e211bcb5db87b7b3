#include "match_screen/results/SharedPostGameSurrenedered.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "core/widgets/SharedItemSwapper.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Text.h"
#include "main_screen/avatars/SharedAvatar.h"
#include "match/players/LocalPlayerManager.h"
#include "match_screen/results/MatchEnd.h"
#include "match_screen/results/SharedPointsDisplay.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/flights/ABAnimation.h"
#include "server/commands/Server.h"

static constexpr int trophyCurrency = 7;

void SharedPostGameSurrenedered::describe(Class<SharedPostGameSurrenedered>& c) {
  using T = SharedPostGameSurrenedered;
  c.field("_lostTrophies", &T::_lostTrophies)
      .field("_containerData", &T::_containerData)
      .field("_text", &T::_text);
  c.field("_avatar", &T::_avatar).states<StateLoading, StateLoaded>();
}

Ref<SharedPostGameSurrenedered> SharedPostGameSurrenedered::Make(std::function<void()> callback,
                                                                 Reason reason) {
  auto view =
      FactoryHelpers::create<SharedPostGameSurrenedered>("shared/sharedPostGameSurrenedered");
  view->_callback = std::move(callback);
  view->_text->setText(localized(reason == Reason::Disconnected ? "Disconnected" : "Surrendered!"));
  view->_myAvatar = view->_avatar->run({Game::Me->id()})->get<SharedAvatar>();
  view->_containerData->setScale(0);
  view->report();
  return view;
}

void SharedPostGameSurrenedered::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::Modal);
}

void SharedPostGameSurrenedered::report() {
  toState<StateLoading>();
  auto reported = later(this, [this](const Held<ServerRequest>& reply) {
    const auto change = reply->code() == 1 ? reply->field("trophies") : Value();
    show(change.isNumber() ? std::optional(std::abs(change.toInt().value_or(0))) : std::nullopt);
  });
  if (MatchEnd::IsBadChallenge()) {
    Server::GameAfterBadChallenge{reported};
    return;
  }
  const auto players = Context::Get<LocalPlayerManager>();
  const bool began = players && players->playersAssigned();
  Server::GameSurrender(began ? players->lowerPlayer().playedWords() : std::vector<std::string>(),
                        reported);
}

void SharedPostGameSurrenedered::show(std::optional<int> lost) {
  toState<StateLoaded>();
  Sequence s;
  TweenHelpers::AppendSound(s, "sfxSurrender")
      .append(Tween::Scale(_containerData, 1, 0.5f).ease(Ease::OutBack))
      .wait(1);
  if (lost) addLoss(s, *lost);
  s.append(Tween::Scale(_containerData, 0, 0.5f).ease(Ease::InBack)).then(later(this, [this] {
    done();
  }));
}

// The trophies count down, and fly away over the upper edge of the screen.
void SharedPostGameSurrenedered::addLoss(Sequence& s, int lost) {
  const int left = Game::Me->getRowSet("currencies").getOrCreate(trophyCurrency)->getInt("amount");
  Ref<PolishingTextTween> counter = MatchEnd::TrophyCounter(*_myAvatar, left + lost);
  s.call(later(this, [=, this] {
    counter->setValue(left);
    if (lost)
      SharedPointsDisplay::Make(-lost, _lostTrophies->worldPosition(), 1,
                                CanvasManager::Layer::Modal);
  }));
  s.wait(1).call(later(this, [this, lost] {
    constexpr Vector aboveTheScreen{0, 20};
    const std::string sprite =
        TypeSelect::Select("currencies", trophyCurrency)->getString("sprite");
    ABAnimation::Burst_Sprite(Sequence(), ABAnimation::Anim_PopFly, sprite, _myAvatar->trophy(),
                              aboveTheScreen, MatchEnd::Flying(lost), 1, 0.05f);
  }));
  s.wait(2);
}

void SharedPostGameSurrenedered::done() {
  _callback();  // first: the next screen fades in over this one, not over the board
  destroy(node());
}
