/*
 * Walks the whole game to its first dialog, the terms, and checks where the links lead and how a
 * later dialog lies over it.
 */
#include "core/dialogs/ModalBlocker.h"
#include "engine/system/Device.h"
#include "server/commands/ServerBase.h"
#include "server/start/Config.h"
#include "support/RealGame.h"

namespace {
TEST(FirstDialog, ItsLinksOpenPagesOfTheServer) {
  RealGame game;
  game.start();
  game.touch("guest");
  Node& links = game.await("modalTermsAccept/body/links");
  game.run(1);
  // One tap 45 to either side of the middle, one for each line of the links; the pages are
  // expected in that order.
  for (float line : {45.0f, -45.0f}) game.tap(links.toScreen() + Vector{0, line});
  ASSERT_EQ(game.opened(), (std::vector{Config::Address("pages/terms.html"),
                                        Config::Address("pages/privacy.html")}));
}

TEST(FirstDialog, LiesDimmedUnderALostConnection) {
  RealGame game;
  game.start();
  game.touch("guest");
  Node& terms = game.await("modalTermsAccept");
  game.run(1);
  Device::Online = false;
  ServerBase::GetMe();
  Node& lost = game.await("modalConnectionError");
  game.run(1);
  Ref<Node> dimmer = lost.need<ModalBlocker>().blocker();
  EXPECT_EQ(dimmer->parent(), terms.parent());
  // The order among siblings decides: terms, then dimmer, then the new dialog.
  EXPECT_GT(dimmer->index(), terms.index());
  EXPECT_LT(dimmer->index(), lost.index());
  EXPECT_FALSE(Scene::Find("sharedRequestSpinner/art")) << "It would cover the text";
  game.picture("lostConnection.png");
}
}  // namespace
