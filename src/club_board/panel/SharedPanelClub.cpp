#include "club_board/panel/SharedPanelClub.h"

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"

void SharedPanelClub::describe(Class<SharedPanelClub>&) {}

Ref<SharedPanelClub> SharedPanelClub::Make() {
  return FactoryHelpers::create<SharedPanelClub>("shared/sharedPanelClub");
}
