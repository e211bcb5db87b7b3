/*
 * Gives templates a few static actions that they can call by name with plain values. The class
 * holds no state; the work is done by the platform, sound and scene code that it calls.
 */
#include "core/actions/CommonActions.h"

#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/platform/PlatformHelpers.h"

void CommonActions::describe(Class<CommonActions>& c) {
  c.global("UseBonusCode", &CommonActions::UseBonusCode)
      .global("PlaySound", &CommonActions::PlaySound);
  c.global("SetObjectActive", &CommonActions::SetObjectActive);
}

void CommonActions::UseBonusCode(const std::string& code) {
  PlatformHelpers::ApplyBonusCode(code, {});
}
void CommonActions::PlaySound(const std::string& sound) { SoundPlayer::PlaySound(sound); }

void CommonActions::SetObjectActive(const std::string& targetName, bool active) {
  // A name that is not found leaves the scene unchanged and raises no error.
  if (Node* target = Scene::Find(targetName)) target->show(active);
}
