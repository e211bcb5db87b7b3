/*
 * Prepares a fixture with a signed-in user and a Game scene of two bare contexts. The order
 * counts: row sets are defined before the user is fetched, the contexts are set on the prototype
 * before the scene is loaded from it, and a frame passes before the switch to the main context.
 */
#pragma once
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "engine/scene/Node.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "support/Stage.h"

// A signed-in player, 1000, on a bare main screen; beside it a context "contextPlay".
class MainScreen : public testing::Test {
 protected:
  MainScreen() {
    server.addDef("user",
                  Map{{"users", List()}, {"personal", List()}, {"friends", List{"userid"}}});
    Game::Me = server.get<User>(1000);
    Game* scene = Resources::Get<Template>("Game")->prototype().get<Game>();
    Game::Info()
        .field("_contexts")
        ->set(*scene, List{context("contextMain"), context("contextPlay")});
    Scene::Load("Game");
    stage.frame();
    Game::Singleton->toContext("contextMain");
  }

 public:
  static Value context(const char* name) {
    return Template::FromJson(Map{{"name", name}, {"components", List{Map{{"type", "Context"}}}}},
                              name);
  }

 protected:
  Stage stage;
  OstrandAuthorityServer& server = OstrandAuthorityServer::Singleton();
};
