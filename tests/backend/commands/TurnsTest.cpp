#include <gtest/gtest.h>

#include "backend/Commands.h"
#include "backend/gate/Gate.h"
#include "support/Client.h"

TEST(TurnReports, CountOnlyDuringAMatchAndOncePerRound) {
  DataFolder folder;
  backend::World world{"http://127.0.0.1:8080"};
  backend::Gate gate{world};
  Client ann{world.keys, Client::To(gate)};
  ann.signIn("ann");
  auto enter = [&](const char* room) {
    backend::Rows rows(world);
    rows.row(backend::player(ann.user), "personal").set("in_room", room);
    rows.save();
  };
  auto report = [&](const char* word, const char* points) {
    Map fields{{"words", "{}"},
               {"primary_word", word},
               {"primary_word_points", points},
               {"total_points", points}};
    for (auto kind : {"dl", "dw", "tl", "tw"}) fields.set(kind, "0");
    return ann.send("GameTurnReport", fields);
  };

  EXPECT_EQ(report("CAT", "5")["code"], int(backend::Refused));
  EXPECT_EQ(ann.send("GameStatusUpdate", {{"round", "2"}})["code"], int(backend::Refused));
  enter("first room");
  EXPECT_EQ(
      toldRow(ann.send("GameStatusUpdate", {{"round", "2"}}), ann.user, "users")["current_round"],
      2);
  EXPECT_EQ(report("<b>CAT", "5")["code"], int(backend::BadField));
  EXPECT_EQ(toldRow(report("QUIZ", "44"), ann.user, "stats", "best_word")["best_word"], "QUIZ");
  for (int round = 2; round <= 5; ++round)
    EXPECT_TRUE(toldRow(report("CAT", "5"), ann.user, "stats", "best_word").isNone());
  EXPECT_EQ(report("CAT", "5")["code"], int(backend::Refused));
  enter("second room");
  EXPECT_EQ(toldRow(report("CAT", "5"), ann.user, "stats", "words_played")["c"], 6);
}
