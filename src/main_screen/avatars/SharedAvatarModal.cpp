/*
 * Wraps a SharedAvatar in a prefab of its own; make hands the user id to the inner avatar and
 * returns this, so that Make builds and fills it in one expression.
 */
#include "main_screen/avatars/SharedAvatarModal.h"

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"
#include "main_screen/avatars/SharedAvatar.h"

void SharedAvatarModal::describe(Class<SharedAvatarModal>& c) {
  c.field("_avatar", &SharedAvatarModal::_avatar).operation("make", &SharedAvatarModal::make);
}

Ref<SharedAvatarModal> SharedAvatarModal::Make(const std::string& userId) {
  return FactoryHelpers::create<SharedAvatarModal>("shared/sharedAvatarModal")->make(userId);
}

Ref<SharedAvatarModal> SharedAvatarModal::make(const std::string& userId) {
  _avatar->make(userId);
  return this;
}
