/*
 * Shows a badge for a word that is longer than usual, then sends its icon flying to a target. Make
 * stores the target and the callback before it starts the rise, because the rise ends in fly,
 * which needs both. From fly on, the icon and the badge move apart and are destroyed separately.
 */
#include "club_board/words/SharedLengthBonus.h"

#include "base/Numbers.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CanvasManager.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/SettingHelpers.h"
#include "core/helpers/TweenHelpers.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Text.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/sound/SoundPlayer.h"

void SharedLengthBonus::describe(Class<SharedLengthBonus>& c) {
  c.field("_bonusText", &SharedLengthBonus::_bonusText)
      .field("_bonusPercent", &SharedLengthBonus::_bonusPercent);
  c.field("_icon", &SharedLengthBonus::_icon);
}

Ref<SharedLengthBonus> SharedLengthBonus::Make(int bonusCount, Vector position,
                                               Ref<Node> iconTarget, Action callback) {
  auto badge = FactoryHelpers::create<SharedLengthBonus>("shared/sharedLengthBonus");
  badge->_iconTarget = std::move(iconTarget);
  badge->_callback = std::move(callback);
  badge->make(bonusCount, position);
  return badge;
}

void SharedLengthBonus::make(int bonusCount, Vector position) {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
  // The count starts at 1, so the setting is itself the first length that earns a bonus: with a
  // setting of 5, the counts 1 and 2 give 5 and 6 letters.
  const int letters = bonusCount + SettingHelpers::settingInt(Setting::ClubLengthBonusFrom) - 1;
  // The setting is a multiplier, while the badge shows the gain alone: 1.25 gives 1.25 * 100 - 100
  // = 25.
  const float percent = SettingHelpers::settingFloat(Setting::ClubLengthBonusFactor) * 100 - 100;
  _bonusText->setText(localized("{0} Letter Bonus", {letters}));
  _bonusPercent->setText(localized("+{0}%", {Numbers::Pointed(Numbers::Shortest(percent))}));
  node().setWorldPosition(position);
  node().setAnchored(node().anchored() + Vector{76, 76});
  node().setScale(0);
  SoundPlayer::PlaySound("sfxFiveLetterBonus");
  Tween::Scale(node(), 1, 0.5f);
  Tween::AnchoredY(node(), 128, 1).by().then(later(this, [this] { fly(); }));
}

void SharedLengthBonus::fly() {
  SoundPlayer::PlaySound("sfxSwoosh");
  // The icon becomes a sibling of the badge and keeps its place in the world. As a child it would
  // shrink and vanish with the badge.
  _icon->setParent(node().parent(), Keep::World);
  Sequence steps;
  steps.append(Tween::Turn(_icon, {0, 0, 1795}, 0.75f, Spin::Add));
  ABAnimation::Anim_ArcDown(steps, _icon, _iconTarget, 0.75f)
      .insert(0.75f, Tween::Turn(_icon, {0, 0, 715}, 0.75f, Spin::Add))
      .join(Tween::Scale(_icon, 2.5f, 0.5f));
  // The callback runs once the icon has landed and is gone; the badge starts to shrink only after
  // that.
  TweenHelpers::AppendSound(steps, "sfxgiftboxThudNoise").call(later(this, [this] {
    destroy(_icon);
    _callback();
  }));
  steps.append(Tween::Scale(node(), 0, 0.25f)).then(later(this, [this] { destroy(node()); }));
}
