/*
 * Drives the player card through the running game: first its owner replaces his own picture from a
 * phone's gallery, then another player's card is opened while a match still waits for its
 * opponent.
 */
#include "core/root/User.h"
#include "engine/system/Device.h"
#include "engine/ui/Button.h"
#include "match/players/LocalPlayerManager.h"
#include "social/card/ModalPlayerCard.h"
#include "support/Lobby.h"

namespace {
using PlayerCard = Lobby;

TEST_F(PlayerCard, OnAPhoneTakesAPictureFromTheGallery) {
  Device::ActAs("android");
  game.answer("Not now");
  arrive();
  const std::string camera = "modalPlayerCard/StateLoaded/head/camera";
  const Value before = game.backend.row(game.me(), "users")["image"];
  ModalPlayerCard::Make(Game::Me->id(), false);
  game.await(camera);
  // The answers are queued before the first touch. The first round uses up the permission and the
  // cancelled choice, so nothing is uploaded; the second takes a picture and makes one upload.
  for (const char* choice : {"Allow", "Cancel", "Take this one"}) game.answer(choice);
  for (int uploads : {0, 1}) {
    game.touch(camera);
    game.await([&] { return game.node(camera).need<Button>().interactable(); });
    EXPECT_EQ(game.backend.count("AvatarUpload"), uploads);
  }
  EXPECT_NE(game.backend.row(game.me(), "users")["image"], before);
}

TEST_F(PlayerCard, OpensWhileAnOpponentIsSought) {
  arrive();
  Game::reloadScene("contextPlay");
  game.await([] { return bool(Context::Get<LocalPlayerManager>()); });
  ModalPlayerCard::Make("305", false);
  game.await("modalPlayerCard/StateLoaded/foot/main/StateNotFriends");
  EXPECT_FALSE(Context::Get<LocalPlayerManager>()->playersAssigned());
}
}  // namespace
