/*
 * Shows the picture of one club and loads it again when the club's row brings another. Make builds
 * the prefab and passes the id to make, which has to run first because the other methods read the
 * club stored there. A tap opens the choice of pictures or the club's card.
 */
#include "main_screen/avatars/SharedAvatarAlliance.h"

#include "core/assets/FactoryHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"
#include "social/clubs/Alliance.h"
#include "social/clubs/ModalAllianceAvatarSelect.h"
#include "social/clubs/ModalAllianceCard.h"

void SharedAvatarAlliance::describe(Class<SharedAvatarAlliance>& c) {
  c.field("_avatar", &SharedAvatarAlliance::_avatar);
  c.operation("make", &SharedAvatarAlliance::make).operation("tapMe", &SharedAvatarAlliance::tapMe);
}

Ref<SharedAvatarAlliance> SharedAvatarAlliance::Make(const std::string& allianceId) {
  return FactoryHelpers::create<SharedAvatarAlliance>("shared/sharedAvatarAlliance")
      ->make(allianceId);
}

Ref<SharedAvatarAlliance> SharedAvatarAlliance::make(const std::string& allianceId) {
  _a = OstrandAuthorityServer::Singleton().get<Alliance>(allianceId);
  _updated = _a->getRowSet("alliances").onUpdate.add(this, [this](OstrandRow&) {
    // Updates that leave the image as it was cause no reload, because the value is compared with
    // the one loaded last.
    if (_a->val("image") != _knownAvatar) loadAvatar();
  });
  loadAvatar();
  return this;
}

void SharedAvatarAlliance::loadAvatar() {
  _knownAvatar = _a->val("image");
  _a->loadAvatar(*_avatar);
}

bool SharedAvatarAlliance::mayChange() const {
  return Game::Me->alliance() == _a && _a->allows("edit_avatar");
}

void SharedAvatarAlliance::tapMe() {
  if (mayChange()) {
    ModalAllianceAvatarSelect::Make();
    return;
  }
  // Inside this club's own card a tap opens nothing, or a second copy of the card would come up
  // over the first.
  auto* card = node().above<ModalAllianceCard>();
  if (!card || card->alliance() != _a) ModalAllianceCard::Make(_a->id());
}
