/*
 * Builds the board of the dice game and plays its movements. Make() loads it and make() sets the
 * opening look; after that the prizes are filled in, the tray is turned and the result is shown on
 * request, each longer movement reporting its end through a callback. populateRewards() has to
 * come before unlockReward(), which picks from the prizes gathered there.
 */
#include "dice/views/SharedMinigameBoard.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/lists/MonoTray.h"
#include "data/tables/TypeRow.h"
#include "data/texts/Localization.h"
#include "dice/views/ChickletMinigamePrize.h"
#include "dice/views/SharedMinigameSelection.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Text.h"
#include "presentation/sound/SoundPlayer.h"

void SharedMinigameBoard::describe(Class<SharedMinigameBoard>& c) {
  using Board = SharedMinigameBoard;
  c.field("_canvas", &Board::_canvas)
      .field("_dieHolder", &Board::_dieHolder)
      .field("_emitters", &Board::_emitters);
  c.field("_resultText", &Board::_resultText).field("_rewardsTray", &Board::_rewardsTray);
  c.field("_boardImages", &Board::_boardImages);
  c.field("_boardUI", &Board::_boardUI).field("_nextRotation", &Board::_nextRotation);
}

Ref<SharedMinigameBoard> SharedMinigameBoard::Make() {
  auto board = FactoryHelpers::create<SharedMinigameBoard>("shared/sharedMinigameBoard");
  board->make();
  return board;
}

void SharedMinigameBoard::make() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::Modal);
  // Too small to be seen until animateRewardText() grows it to 1.
  _resultText->setScale(0.001f);
  // from() turns the fade round: the images begin clear and reach their own alpha after one
  // second.
  for (const Ref<Graphic>& image : _boardImages) Tween::Fade(image, 0, AnimateOutDuration).from();
}

void SharedMinigameBoard::populateRewards(const std::vector<Held<TypeRow>>& rewards) {
  // The prizes are kept in the order of the rows. There must be at least one reward, since back()
  // is called on the list below.
  for (const Ref<Node>& row : _rewardsTray->fillWith(rewards))
    _minigamePrizes.emplace_back(row->need<ChickletMinigamePrize>());
  // The last one is the largest.
  _minigamePrizes.back()->animateSpecial();
}

void SharedMinigameBoard::unlockReward(size_t index) {
  // at() checks the index: with three prizes 0 to 2 are valid, and 3 throws before the sound is
  // played.
  _minigamePrizes.at(index)->animateUnlock();
  SoundPlayer::PlaySound("sfxFiveLetterBonus");
}

void SharedMinigameBoard::rotateBoard(std::function<void()> callback) {
  // The angle is added to the present one, so with 90 degrees four calls bring the tray full
  // circle.
  Tween::Turn(_dieHolder, {0, 0, _nextRotation}, 0.25f, Spin::Add).then(std::move(callback));
}

void SharedMinigameBoard::animateRewardText(std::function<void()> callback, bool win) {
  _resultText->show();
  _resultText->below<Text>()->setText(win ? localized("YOU WIN!") : localized("TIMES UP!"));
  _emitters->show();
  SoundPlayer::PlaySound(win ? "stingWin" : "stingOutOfTime");
  // Half a second to grow, 1.5 to be read and 0.25 to shrink: the callback comes after 2.25
  // seconds.
  Sequence()
      .append(Tween::Scale(_resultText, 1, 0.5f).ease(Ease::OutBack))
      .wait(1.5f)
      .append(Tween::Scale(_resultText, 0, 0.25f))
      .then(std::move(callback));
}

void SharedMinigameBoard::animateOut(std::function<void()> callback) {
  Sequence fading;
  for (const Ref<Graphic>& image : _boardImages) {
    // The opening fade may still be running and would pull the alpha the other way.
    Tween::Stop(image);
    fading.join(Tween::Fade(image, 0, AnimateOutDuration));
  }
  fading.then(std::move(callback));
}
