/*
 * Goes through uses in which an object could vanish while it is still needed: loops over
 * temporaries, listeners that drop the expression calling them, and a row deleted during its own
 * change. A last test reads enums, long numbers and avatar addresses. MainScreen provides the
 * player, and registerTable() replaces the "prices" table at each call.
 */
#include "core/assets/ImageHelpers.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Convert.h"
#include "support/MainScreen.h"

namespace {
class Traps : public MainScreen {
 protected:
  static Value friendCell(int id) {
    return Map{{"type", "cell"},     {"rowSet", "friends"}, {"rowKey", id},
               {"column", "amount"}, {"operator", ">="},    {"target", 5}};
  }
  static void registerTable() {
    TypeSelect::Register(
        std::make_shared<TypeTable>("prices", Map{{"1", Map{{"n", 1}}}, {"2", Map{{"n", 2}}}}));
  }
  OstrandRowSet& friends = Game::Me->getRowSet("friends");
};

template <class Rows>
concept WalksFreedMemory = requires {
  *Held<Rows>();
};
static_assert(!WalksFreedMemory<TypeTable> && !WalksFreedMemory<OstrandRowSet>);

TEST_F(Traps, TheNaturalLoopsHoldWhatTheyWalk) {
  registerTable();
  int sum = 0;
  for (TypeRow& row : TypeSelect::Select("prices")->where("n", ">", 0)) sum += row.getInt("n");
  for (const auto& token : OstrandML::Make(List{friendCell(1), friendCell(2)})->tokens())
    sum += int(token->target());
  for (TypeRow& row : *TypeSelect::Select("prices").get()) {
    // The table is replaced on each pass while the old one is walked. The sum is 3 from the first
    // loop, 5 + 5 from the tokens and 3 from here.
    registerTable();
    sum += row.getInt("n");
  }
  EXPECT_EQ(sum, 16);
}

TEST_F(Traps, APayoutThatItsListenerDropsIsPaidWhole) {
  auto payout = OstrandML::Make(List{friendCell(1), friendCell(2)});
  payout->activateEvents();
  // The first cell paid already triggers this, yet the second must be paid too: 5 + 5 = 10.
  payout->onProgress.listen(nullptr, [&](OstrandML&) { payout = nullptr; });
  payout->pay();
  EXPECT_EQ(friends.sum("amount"), 10);
}

TEST_F(Traps, ARowMayBeDeletedByWhoHearsOfItsChange) {
  OstrandRow& row = *friends.getOrCreate(1);
  row.onBeforeUpdate.listen(nullptr, [&](OstrandRow& changing) { friends.delete_(changing); });
  row.set("amount", 1);
  EXPECT_EQ(friends.count(), 0u);
}

enum class Named { None, Some };
// Has no Enumeration, so its values can be read from numbers but not from names.
enum class Nameless { None, Some };
Enumeration<Named> namesOfNamed{{"None", Named::None}, {"Some", Named::Some}};

TEST_F(Traps, ColumnsAreReadAsTheyAreMeant) {
  auto row = friends.create({{"text", "1"}, {"name", "Some"}, {"time", "4000000000"}}, 1);
  EXPECT_EQ(row->getEnum<Named>("text"), Named::Some);
  EXPECT_EQ(row->getEnum<Nameless>("text"), Nameless::Some);
  EXPECT_ANY_THROW(row->getEnum<Nameless>("name"));
  EXPECT_EQ(row->getLong("time"), 4000000000);
  for (const char* id : {"", "nobody"})
    EXPECT_TRUE(ImageHelpers::imageURL(server.get<User>(id).get()).ends_with("gameAvatar.png"));
}
}  // namespace
