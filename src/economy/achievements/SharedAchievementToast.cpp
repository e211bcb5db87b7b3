/*
 * Shows one unlocked achievement as a toast and reports back when the toast is gone. make() fills
 * in the texts, waits for its turn, slides the container in and out, and then destroys the node.
 * The callback is run from destroyed() and not by the animation, so a toast that is removed early
 * reports as well.
 */
#include "economy/achievements/SharedAchievementToast.h"

#include "core/canvas/TransformExtensions.h"
#include "core/root/Game.h"
#include "core/widgets/ToastTurn.h"
#include "data/binding/TieInDispatcher.h"
#include "data/tables/TypeSelect.h"
#include "economy/achievements/ModalAchievements.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/tween/Tween.h"
#include "presentation/sound/SoundPlayer.h"

void SharedAchievementToast::describe(Class<SharedAchievementToast>& c) {
  c.field("_container", &SharedAchievementToast::_container)
      .operation("openModal", &SharedAchievementToast::openModal);
}

void SharedAchievementToast::make(int typeId, std::function<void()> afterAnimationCallback) {
  _callback = std::move(afterAnimationCallback);
  _typeRow = TypeSelect::Select("achievements", typeId);
  // An achievement without a group gets the medal as its picture.
  auto group = TypeSelect::Select("achievement_groups", _typeRow->getInt("group"));
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"name", _typeRow->getString("name")},
          {"sprite", group ? group->getString("sprite") : "icons/reward/medal"}}));
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
  node().need<ToastTurn>().await(later(this, [this] {
    // Played inside the turn, so that a toast still waiting is not heard before it is seen.
    SoundPlayer::PlaySound("sfxAchievementUnlocked");
    SoundPlayer::PlaySound("sfxToastSound");
    Sequence()
        // Its holder stands on its head, so upwards is into the screen.
        .append(Tween::AnchoredY(_container, 272, 1))
        .wait(2)
        .append(Tween::AnchoredY(_container, -10, 1))
        .then(later(this, [this] { destroy(node()); }));
  }));
}

// However it ends: the next claim waits for this.
void SharedAchievementToast::destroyed() { nextFrame(std::exchange(_callback, {})); }

void SharedAchievementToast::openModal() {
  // Only the first tap counts, as _tapped is not set back.
  if (std::exchange(_tapped, true)) return;
  // An open dialog is used again, so that no second one is laid over it.
  Ref<ModalAchievements> dialog = ModalAchievements::Singleton();
  (dialog ? dialog : ModalAchievements::Make())
      ->scrollToGroup(_typeRow->getInt("group"), _typeRow->id());
}
