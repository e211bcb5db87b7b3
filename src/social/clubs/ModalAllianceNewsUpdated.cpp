/*
 * Shows the news of the player's club with their author and age. Make() opens the dialog, and
 * make() collects the data and dispatches it once, so later changes to the club do not reach an
 * open dialog. It is meant for a player who is in a club.
 */
#include "social/clubs/ModalAllianceNewsUpdated.h"

#include "core/dialogs/OpenDialog.h"
#include "core/helpers/FormatHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/binding/TieInDispatcher.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "server/transport/ServerTime.h"
#include "social/clubs/Alliance.h"

void ModalAllianceNewsUpdated::describe(Class<ModalAllianceNewsUpdated>& c) {
  c.operation("tapConfim", &ModalAllianceNewsUpdated::tapConfim);
}

Ref<ModalAllianceNewsUpdated> ModalAllianceNewsUpdated::Make() {
  auto dialog = openDialog<ModalAllianceNewsUpdated>("modal/modalAllianceNewsUpdated");
  dialog->make();
  return dialog;
}

void ModalAllianceNewsUpdated::make() {
  auto club = Game::Me->alliance();
  auto author = OstrandAuthorityServer::Singleton().get<User>(club->descriptionPrivateAuthor());
  // The age is measured against the server's clock, like the timestamp it is taken from.
  const std::string age =
      FormatHelpers::TimeToHuman(ServerTime::Now() - club->descriptionPrivateTimestamp(), 2);
  // Without a default row the author's name is not known, and he is called a former member. The
  // avatar still goes by his id.
  const std::string writer =
      author->defaultRow() ? author->name() : localized(Localization::A_FORMER_MEMBER);
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"newsText", Alliance::InMyLanguage(club->descriptionPrivate())},
          {"avatar", author->id()},
          {"titleText", localized("From: {0}", {writer})},
          {"timeText", localized(Localization::TIME_AGO, {age})}}));
}
