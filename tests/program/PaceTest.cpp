// How many pictures a second the game asks for, and what a match's opening reads for them.
#include "core/dialogs/ModalMessage.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/draw/Window.h"
#include "engine/ui/Painter.h"
#include "support/Table.h"

namespace {
// Gives the scene eight seconds to settle, then counts over 600 frames how many ask for the full
// 60. Fewer than a fifth may, so short bursts are allowed.
void expectRest(RealGame& game, const std::string& where) {
  game.run(8);
  int fast = 0;
  for (int i = 0; i < 600; ++i, game.frame()) fast += App::FrameRate == 60;
  EXPECT_LT(fast, 120) << where;
}

TEST(Pace, HalfThePicturesWillDoWhileOnlyTheSceneryMoves) {
  RealGame game;
  game.launch();
  game.await("contextWelcome");
  expectRest(game, "the welcome screen");
  game.enter();
  game.goOnFor(15);
  expectRest(game, "the main screen");
  ModalMessage::Make("Hello");
  game.frame();
  EXPECT_EQ(App::FrameRate.get(), 60) << "a dialog comes";
  expectRest(game, "a message that is being read");
  game.tap("modalMessage/buttons/okay");
  // The tap was 4.5 seconds ago, and the rate still has to be full.
  game.run(4.5f);
  EXPECT_EQ(App::FrameRate.get(), 60) << "one may go on touching it";
  Table(game).begin();
  expectRest(game, "a turn that nobody plays");
}

TEST(Pace, WhatAMatchOpensWithIsReadAheadOnceAlsoWhereThereIsLittleRoom) {
  struct Phone {
    // Lowers the budget to 72 MiB. The destructor puts the usual one back even if an await below
    // throws, so that other tests don't inherit it.
    const size_t usual = std::exchange(Texture::Budget, 72 << 20);
    ~Phone() { Texture::Budget = usual; }
  } phone;
  RealGame game;
  Window window("Test", 27, 48, true);
  Painter::Open(window);
  // Finishes the pending pictures in every frame, so the result doesn't hang on how fast the disk
  // is.
  const Subscription reading = App::EachFrame(FrameStage::Net).add([] { Texture::Finish(); });
  game.enter();
  game.goOnFor(5);
  game.touch("sharedPanelPlay/play");
  game.await("sharedPreGame");
  // A tenth above the budget is allowed, 79.2 MiB here.
  EXPECT_LE(Texture::HeldBytes(), Texture::Budget * 11 / 10);
  for (const char* shown : {"bg_versus", "seal_versus"})
    EXPECT_TRUE(Sprite::Find(shown)->texture->ready()) << shown;
  Painter::Close();
}
}  // namespace
