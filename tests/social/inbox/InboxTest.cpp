/*
 * Plays the message window against a test backend: a test changes stored rows or queues a Trouble
 * for the next command of a given name, touches nodes by path, then checks the screen, the rows or
 * both. arrive() comes first, since it brings the player to the screen where the window can be
 * opened. A Trouble has to be queued before the touch that sends its command. Some tests change a
 * row after the client has loaded it, so that the screen and the backend disagree when the player
 * acts.
 */
#include "backend/people/Inbox.h"
#include "backend/store/Ledger.h"
#include "core/dialogs/MonoModal.h"
#include "core/widgets/SharedRequestSpinner.h"
#include "main_screen/arrival/MainObservers.h"
#include "main_screen/events/EventSync.h"
#include "server/commands/ServerBase.h"
#include "support/Lobby.h"
#include "support/Neighbour.h"

namespace {
class Inbox : public Lobby {
 protected:
  using Trouble = RealServer::Trouble;
  // Members are initialised in order of declaration, so list has to stand before first, which is
  // built from it. The path in first carries no index, although several letters can share the
  // clone's name.
  const std::string list = "modalMessages/body/letters/StateLoaded/list/content",
                    first = list + "/chickletMessage(Clone)/";

  // Without an argument an empty List is written as the attachment, which gives a letter with no
  // parcel to collect.
  void deliver(const List& attachment = {}) {
    game.backend.change([&](backend::Rows& rows) {
      backend::Inbox::Deliver(rows, game.me(), 11, {{"name", "Kofi"}})
          .set("attachment", Json::Write(attachment));
    });
  }
  // Waiting for the open button makes sure the client has loaded the letter before a test alters
  // its row. Only one letter is delivered here, so last_message is its key.
  std::string seeParcel() {  // the key of its letter
    arrive();
    deliver(backend::Ledger::Amount("currencies", 1, 400));
    game.touch("buttonMessages");
    game.await(first + "StateAttachmentReady/open");
    return *game.backend.row(game.me(), "personal")["last_message"].toText();
  }
  // Returns the server's code, which is -1 when the letter is turned down, as for a blank text or
  // a blocked writer.
  int write(Neighbour& from, const std::string& text) {
    const Map fields{{"userId", std::to_string(game.me())}, {"message", text}, {"replyTo", "-1"}};
    return *from.send("MessageCompose", fields)["code"].toInt();
  }
  // Hands back the raw Value because the row may be absent: a caller either insists on a number
  // with * or takes absence as 0 with value_or.
  Value owned(const char* set, const std::string& key) {
    return game.backend.row(game.me(), set, key)["amount"];
  }
};

TEST_F(Inbox, AParcelPaysOnceAfterARefusalAndALostAnswer) {
  arrive();
  const int before = *owned("currencies", "1").toInt();
  deliver(backend::Ledger::Amount("currencies", 1, 400));
  game.touch("buttonMessages");
  game.backend.next("MessageOpenAttachment", Trouble::Refusal);
  game.touch(first + "StateAttachmentReady/open");
  EXPECT_EQ(message(), "There was an error. Please try again.");
  EXPECT_FALSE(Scene::Find(first + "head/reply")) << "nobody reads answers to the game";
  EXPECT_EQ(owned("currencies", "1"), before);
  // The same button is touched again, so the refusal must have left the parcel collectable. An
  // exact balance of before + 400 rules out both a payment lost with the answer and a second one:
  // from 100 it must be 500, not 100 or 900.
  game.backend.next("MessageOpenAttachment", Trouble::LostAnswer);
  game.touch(first + "StateAttachmentReady/open");
  game.await("modalItemsReceived");
  game.await(first + "StateAttachmentOpened");
  EXPECT_EQ(owned("currencies", "1"), before + 400);
}

// Another device was faster, and the player has gone on to a match before the server says so.
TEST_F(Inbox, ALateRefusalIsToldAfterTheMatch) {
  const std::string letter = seeParcel();
  // Marks the parcel as opened in the backend only; the window still offers the button.
  game.backend.change([&](backend::Rows& rows) {
    rows.row(backend::player(game.me()), "messages", letter).set("att_opened", 1);
  });
  game.backend.next("MessageOpenAttachment", Trouble::Delay);
  game.touch(first + "StateAttachmentReady/open");
  game.touch("modalMessages/close");
  Game::reloadScene("contextPlay");
  game.run(5);
  // Nothing may pop up during the match. The message has to be kept until contextMain is loaded
  // again.
  EXPECT_TRUE(MonoModal::OpenModals().empty());
  Game::reloadScene("contextMain");
  EXPECT_EQ(message(), "You have already collected this.");
}

TEST_F(Inbox, ALetterThatAnotherDeviceHasThrownAwayGoes) {
  const std::string letter = seeParcel();
  game.backend.change([&](backend::Rows& rows) {
    // Here the row is gone, not just marked. The player reads the same message, and as this was
    // the only letter the list must then show its empty state.
    rows.remove(rows.row(backend::player(game.me()), "messages", letter));
  });
  game.touch(first + "StateAttachmentReady/open");
  EXPECT_EQ(message(), "You have already collected this.");
  game.await("modalMessages/body/letters/StateLoaded/nothing");
}

TEST_F(Inbox, ADoubleClickThrowsAwayOneLetter) {
  arrive();
  for (int i = 0; i < 2; ++i) deliver();
  game.touch("buttonMessages");
  game.await(first + "head/delete");
  game.run(2);
  // The point is worked out once, so the second tap lands on the same spot even if the other
  // letter has moved there. Of two letters one must remain.
  const Vector bin = game.node(first + "head/delete").toScreen();
  game.tap(bin);
  game.run(0.1f);
  game.tap(bin);
  game.run(1);
  EXPECT_EQ(game.node(list).count(), 1u);
}

TEST_F(Inbox, APieceOfAPuzzleThatIsOverIsScrapped) {
  arrive();
  const auto puzzle = EventSync::Current(EventSync::Puzzle);
  // The id one below the current puzzle's makes the piece belong to another puzzle: subtype 2 and
  // id 9 would give "2|4|8".
  const std::string piece =
      std::to_string(puzzle->subType()) + "|4|" + std::to_string(puzzle->id() - 1);
  deliver(backend::Ledger::Amount("collection_pieces", piece, 1));
  game.touch("buttonMessages");
  game.touch(first + "StateAttachmentReady/open");
  game.touch("modalPuzzleScrap/buttons/claim");
  game.await([] { return !Scene::Find("modalPuzzleScrap"); });
  EXPECT_EQ(owned("collection_pieces", piece).toInt().value_or(0), 0);
  game.touch("modalMessages/close");
  game.give("currencies", std::to_string(MainObservers::PuzzlePieceCurrencyId), {{"amount", 1}});
  game.await("sharedPuzzleExchange");  // rewards present themselves again
}

TEST_F(Inbox, IsEmptiedLetterByLetterWithoutScrolling) {
  arrive();
  for (int i = 0; i < 13; ++i) deliver();
  game.touch("buttonMessages");
  // Each touch uses the same path, so the next letter has to come within reach by itself after a
  // deletion.
  for (int i = 0; i < 13; ++i) game.touch(first + "head/delete");
  game.await("modalMessages/body/letters/StateLoaded/nothing");
  game.touch("modalMessages/close");
  game.touch("buttonMessages");
  game.await("modalMessages/body/letters/StateLoaded/nothing", 3);
}

TEST_F(Inbox, WhatComesWhileItIsOpenStandsOnTop) {
  arrive();
  game.touch("buttonMessages");
  game.await("modalMessages/body/letters/StateLoaded/nothing");
  for (const char* name : {"Aaron", "Ines"}) {
    Neighbour writer(game, name);
    write(writer, "7");  // which is a letter of the game's own, too
    game.run(1);
    // Fetches the new letter at once while the window stays open.
    ServerBase::MessagesSync();
    game.run(0.5f);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, std::string(name) + " | New", game.reads(list));
    // In the second round the text must start with Ines although Aaron's letter is still listed,
    // which proves the order.
    EXPECT_TRUE(game.reads(list).starts_with(name));
    EXPECT_PRED_FORMAT2(testing::IsSubstring, " | 7", game.reads(list));
    game.tap(Stage::Place(first + "head/delete"));  // meant the one that lay here a moment ago
  }
  EXPECT_EQ(game.node(list).count(), 2u);
  EXPECT_FALSE(Scene::Find("sharedMetaTopBar/unread/seal")) << "to see a letter is to have read it";
  game.touch("modalMessages/close");
  game.touch("buttonMessages");
  game.await(first);
  EXPECT_EQ(game.reads(list).find("New"), std::string::npos);
}

TEST_F(Inbox, AWriterIsBlockedAndReportedWithHisWords) {
  arrive();
  Neighbour pest(game, "Aaron");
  write(pest, "You <b>lose");
  const std::string letter = *game.backend.row(game.me(), "personal")["last_message"].toText();
  game.backend.change([&](backend::Rows& rows) {
    // 7500 seconds are 7200 + 300, hence the "2h 5m Ago" expected below. The time is set before
    // the sync so that the client receives the changed value.
    rows.row(backend::player(game.me()), "messages", letter)
        .set("send_time", RealGame::Noon - 7500);
  });
  ServerBase::MessagesSync();
  game.run(0.3f);
  EXPECT_EQ(game.reads("sharedMetaTopBar/unread"), "1");
  game.touch("buttonMessages");
  game.await(first + "head");
  EXPECT_EQ(game.reads(first + "head"), "Aaron | New | 2h 5m Ago");
  game.touch(first + "head/report");
  game.touch("modalBlockOrReport/buttons/both");
  game.await("modalSupport");
  EXPECT_EQ(write(pest, "Again"), -1);
  EXPECT_EQ(game.node(list).count(), 0u);
}

TEST_F(Inbox, NoLetterOfLineBreaksFillsTheScreen) {
  arrive();
  Neighbour pest(game, "Aaron");
  EXPECT_EQ(write(pest, " \n "), -1);
  // These are strings, not chars, because the last three take several bytes in UTF-8. Each yields
  // one letter of 60 short lines, which makes the seven awaited below.
  for (const char* lineBreak : {"\n", "\r", "\v", "\f", "\u0085", "\u2028", "\u2029"}) {
    std::string text;
    for (int i = 0; i < 60; ++i) text += std::string("a") + lineBreak;
    write(pest, text);
  }
  game.touch("buttonMessages");
  game.await([&] { return Scene::Find(list) && game.node(list).count() == 7; });
  game.frame();
  for (size_t i = 0; i < 7; ++i) EXPECT_LT(game.node(list).child(i)->height(), 600) << i;
}

TEST_F(Inbox, ASlowAnswerShowsOneSignOfWaiting) {
  arrive();
  game.backend.next("MessagesSync", Trouble::Delay);
  game.touch("buttonMessages");
  game.run(2);
  // While the window is open, its own sign must be the only one. Once it is closed with the
  // request still waiting, the shared spinner has to take over.
  EXPECT_EQ(Scene::All<BusySign>().size(), 1u);
  game.touch("modalMessages/close");
  game.run(0.5f);
  EXPECT_TRUE(Scene::Find("sharedRequestSpinner/art"));
}

TEST_F(Inbox, NobodyGivesWhatHeDoesNotOwn) {
  arrive();
  Neighbour giver(game, "Kofi");
  game.backend.change([&](backend::Rows& rows) {
    // The giver owns exactly one tile, under key "1". Each refused attempt below departs from the
    // valid gift in one field only: key, amount or kind.
    rows.row(backend::player(giver.id()), "letter_tiles", "1").set("amount", 1);
  });
  auto give = [&](const char* kind, const char* key, const char* amount = "1") {
    const Map fields{{"giftingType", kind},
                     {"recipient", std::to_string(game.me())},
                     {"amount", amount},
                     {"rowKey", key}};
    return giver.send("GiftingSendAmount", fields)["code"] == 1;
  };
  for (const char* key : {"2", "", "*", "01", "1.0", "1|1", "1,2", "%"})
    EXPECT_FALSE(give("2", key)) << key;
  for (const char* amount : {"0", "-1", "2"}) EXPECT_FALSE(give("2", "1", amount)) << amount;
  for (const char* kind : {"0", "1", "3"}) EXPECT_FALSE(give(kind, "1")) << kind;
  // Success here shows that the refused attempts used nothing up; the repeat fails because the
  // single tile has been given away.
  EXPECT_TRUE(give("2", "1"));
  EXPECT_FALSE(give("2", "1"));
}
}  // namespace
