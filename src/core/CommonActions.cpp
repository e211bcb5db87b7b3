/*
 * Offers three static actions by name, so that they can be called without an instance. Each hands
 * its arguments on and keeps no state.
 */
#include "core/CommonActions.h"

#include "engine/scene/Scene.h"
#include "engine/values/Class.h"
#include "presentation/SoundPlayer.h"
#include "server/PlatformHelpers.h"

void CommonActions::describe(Class<CommonActions>& c) {
  c.global("UseBonusCode", &CommonActions::UseBonusCode).global("PlaySound", &CommonActions::PlaySound);
  c.global("SetObjectActive", &CommonActions::SetObjectActive);
}

void CommonActions::UseBonusCode(const std::string& code) { PlatformHelpers::ApplyBonusCode(code); }
void CommonActions::PlaySound(const std::string& sound) { SoundPlayer::PlaySound(sound); }

void CommonActions::SetObjectActive(const std::string& targetName, bool active) {
  // A name that is not found is passed over without an error.
  if (Node* target = Scene::Find(targetName)) target->show(active);
}
