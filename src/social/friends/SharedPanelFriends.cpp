#include "social/friends/SharedPanelFriends.h"

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"

void SharedPanelFriends::describe(Class<SharedPanelFriends>&) {}

Ref<SharedPanelFriends> SharedPanelFriends::Make() {
  return FactoryHelpers::create<SharedPanelFriends>("shared/sharedPanelFriends");
}
