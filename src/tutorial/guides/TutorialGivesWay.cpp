/*
 * Tells whether the topmost dialog is foreign to the tutorial, and while it is, makes a view
 * untouchable and fades it out. The test is static, so that the tutorial's block can ask it
 * without having this component. Touch changes at once, the alpha over several frames.
 */
#include "tutorial/guides/TutorialGivesWay.h"

#include <algorithm>

#include "base/Clock.h"
#include "core/canvas/CanvasManager.h"
#include "core/dialogs/MonoModal.h"
#include "engine/names/Class.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Group.h"
#include "tutorial/engine/TutorialPlayer.h"

void TutorialGivesWay::describe(Class<TutorialGivesWay>&) {}

bool TutorialGivesWay::ToADialog(const Node* subject) {
  MonoModal* top = MonoModal::OpenModals().empty() ? nullptr : MonoModal::OpenModals().back().get();
  if (!top || top->node().below(CanvasManager::GetLayerQuiet(CanvasManager::Layer::DoNotDestroy)))
    return false;
  if (subject && subject->below(top->node())) return false;
  // A dialog that holds the playing tutorial itself is not foreign either.
  const Ref<TutorialPlayer> explaining = TutorialPlayer::CurrentlyPlaying;
  return !explaining || !explaining->node().below(top->node());
}

void TutorialGivesWay::create() {
  _group = node().add<Group>();
  // Asked without the subject: a view for a dialog's own button starts at alpha 0, and frame fades
  // it in.
  _group->alpha = ToADialog() ? 0 : 1;
}

void TutorialGivesWay::frame() {
  constexpr float secondsOfFade = 0.15f;
  _group->touchable = !ToADialog(subject.get());
  if (lifted) lifted->enabled = _group->touchable;
  // A full fade takes 0.15 seconds, so a frame of 0.03 moves the alpha by 0.2.
  const float change = (_group->touchable ? 1 : -1) * Clock::App().frame / secondsOfFade;
  _group->alpha = std::clamp(_group->alpha + change, 0.0f, 1.0f);
}
