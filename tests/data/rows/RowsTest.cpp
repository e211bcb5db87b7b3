/*
 * Checks how the rows of server objects are keyed, read, changed, queried and announced. The
 * fixture defines the object type "user" and fetches user 7, whose row sets the tests then fill
 * directly or through reply(), which applies a server's answer. The follow() methods write the
 * events into one string in the order of their arrival, and take() hands that string out and
 * empties it, so each check sees what happened since the last one.
 */
#include "base/Json.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityDevice.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Convert.h"
#include "support/Stage.h"

namespace {
Value json(const char* text) { return *Json::Read(text); }

// A player with a few row sets, and all events of one set in the order in which they come.
class RowsTest : public testing::Test {
 public:
  RowsTest() {
    // The lists name the key columns: "scores" is keyed by two, "users" and "personal" by none, so
    // their single row has the empty key.
    server.addDef("user",
                  json(R"({"users": [], "personal": [], "friends": ["id"], "spells": ["type"],
                                   "scores": ["a", "b"]})")
                      .map());
    user = server.get(7, "user");
  }
  void follow(OstrandRowSet& set) {
    // The label is captured by value in the inner function, as the events come long after note()
    // has returned.
    auto note = [this](std::string what) {
      return [this, what](OstrandRow& row) { said += what + row.getString("id") + " "; };
    };
    // This event passes a pointer, which is null when the update is about to create the row.
    subscriptions.push_back(set.onBeforeUpdate.add(
        [this](OstrandRow* row) { said += row ? "beforeUpdate " : "beforeUpdate:none "; }));
    subscriptions.push_back(set.onBeforeAdd.add([this](OstrandRowSet&) { said += "beforeAdd "; }));
    subscriptions.push_back(set.onAdd.add(note("add")));
    subscriptions.push_back(set.onUpdate.add(note("update")));
    subscriptions.push_back(set.onBeforeDelete.add(note("beforeDelete")));
    subscriptions.push_back(set.onDelete.add(note("delete")));
  }
  void follow(OstrandRow& row) {
    subscriptions.push_back(
        row.onBeforeUpdate.add([this](OstrandRow&) { said += "row:beforeUpdate "; }));
    subscriptions.push_back(row.onUpdate.add([this](OstrandRow&) { said += "row:update "; }));
    subscriptions.push_back(
        row.onBeforeDelete.add([this](OstrandRow&) { said += "row:beforeDelete "; }));
  }
  std::string take() { return std::exchange(said, ""); }
  void reply(const char* text) { OstrandAuthorityServer::Apply(json(text).map()); }
  // Ids are joined in walking order without a separator, so the tests keep to ids of one
  // character.
  std::string keys(const OstrandRowSet& set) {
    std::string all;
    for (OstrandRow& row : set) all += row.getString("id");
    return all;
  }

  Stage stage;
  OstrandAuthorityServer& server = OstrandAuthorityServer::Singleton();
  Held<OstrandObject> user;
  std::vector<Subscription> subscriptions;
  std::string said;
};

TEST_F(RowsTest, TellAColumnThatTheyNeverHave) {
  // Once a set has a list of columns, reading or writing others is reported, once for each name;
  // "seen_*" covers seen_owl. A near name is suggested for "piont", while "notes" has none close
  // enough.
  server.columns.set("user", json(R"({"scores": ["a", "b", "points", "seen_*"]})"));
  stage.expectError("no column \"piont\"; nearest: points");
  stage.expectError("no column \"notes\"");
  auto row = user->getRowSet("scores").getOrCreate("x", 7);
  EXPECT_EQ(row->getInt("points") + row->getInt("seen_owl") + row->getInt("piont"), 0);
  row->getInt("piont");  // said once
  row->set("notes", 1);
  user->getRowSet("friends").getOrCreate(1)->getInt("anything");  // no list
  stage.frame();
  EXPECT_EQ(stage.log().size(), 2u);
}

TEST_F(RowsTest, ReadsEveryKindOfValue) {
  auto row = user->getRowSet("friends").create(
      json(
          R"({"text": "12", "blanks": " -7 ", "part": "12.5", "half": 2.5, "threeHalves": 3.5, "yes": true,
               "word": "true", "map": {"a": 1}, "none": null, "big": 1e16})")
          .map(),
      1);
  EXPECT_EQ(row->getInt("text"), 12);
  EXPECT_EQ(row->getInt("blanks"), -7);
  // Text that is no whole number reads as 0, while a real 2.5 is rounded. Halves go to the even
  // neighbour: 2.5 to 2 and 3.5 to 4.
  EXPECT_EQ(row->getInt("part"), 0);
  EXPECT_EQ(row->getInt("half"), 2);
  EXPECT_EQ(row->getInt("threeHalves"), 4);
  EXPECT_TRUE(row->getBool("yes"));
  // The text "true" does not count as true; a JSON true does.
  EXPECT_FALSE(row->getBool("word"));
  EXPECT_EQ(row->getString("yes"), "True");
  EXPECT_EQ(row->getString("big"), "1E+16");
  // A map reads as 0 for a float but throws for an int.
  EXPECT_EQ(row->getFloat("map"), 0);
  EXPECT_THROW(row->getInt("map"), std::runtime_error);
  EXPECT_EQ(row->getString("none"), "0");
  EXPECT_EQ(row->getString("missing"), "0");
  // The data had no id: create() fills the key column from the key it is given.
  EXPECT_EQ(row->getString("id"), "1");
}

TEST_F(RowsTest, MissingColumnsComeFromTheDesignRow) {
  TypeSelect::Register(
      std::make_shared<TypeTable>("spells", json(R"({"12": {"name": "Joker", "cost": 3}})")));
  // The key 12 is the row's type, which leads to row 12 of the design table with the set's own
  // name. Cells of the row itself win: cost is 5, not 3.
  auto row = user->getRowSet("spells").create({{"cost", 5}, {"int32", 4}}, 12);
  EXPECT_EQ(row->type()->id(), 12);
  EXPECT_EQ(row->getString("name"), "Joker");
  EXPECT_EQ(row->getInt("cost"), 5);
  EXPECT_EQ(row->get<std::string>("name"), "Joker");
  EXPECT_EQ(row->get<std::string>("missing"), "");
  EXPECT_EQ(row->get<int>("missing"), 0);
  EXPECT_EQ(row->get<int>(), 4) << "From the column named like the type";
  // Without a type there is no design row to fall back on, so the name reads like any missing
  // column.
  row->set("type", Value());
  EXPECT_EQ(row->type(), nullptr);
  EXPECT_EQ(row->getString("name"), "0");
}

TEST_F(RowsTest, EventsComeInTheirOrder) {
  auto& friends = user->getRowSet("friends");
  follow(friends);
  reply(
      R"({"ins": [{"0": "update", "meta": {"object": "user", "object_id": 7, "row_set": "friends", "key": "1"},
                     "data": {"id": 1, "name": "Ann", "coins": 3}}]})");
  EXPECT_EQ(take(), "beforeUpdate:none beforeAdd add1 update1 ");
  auto row = friends.get(1);
  follow(*row);
  // The object id is text this time and still means the same user. The data replaces the whole
  // row: coins is not sent, so the 3 is gone and reads as 0.
  reply(
      R"({"ins": [{"0": "update", "meta": {"object": "user", "object_id": "7", "row_set": "friends", "key": "1"},
                     "data": {"id": 1, "name": "Bea"}}]})");
  EXPECT_EQ(take(), "beforeUpdate row:beforeUpdate row:update update1 ");
  EXPECT_EQ(row->getInt("coins"), 0);
  // A change made on the row itself is told by the row alone; the set's update event belongs to
  // changes that come through the set.
  row->set("coins", 4);
  EXPECT_EQ(take(), "row:beforeUpdate row:update ");
  row->update({{"coins", 9}});  // only rows in files are merged
  EXPECT_EQ(row->getInt("coins"), 4);
  const char* gone =
      R"({"ins": [{"0": "delete", "meta": {"object": "user", "object_id": 7, "row_set": "friends", "key": "1"}}]})";
  reply(gone);
  EXPECT_EQ(take(), "beforeDelete1 row:beforeDelete delete1 ");
  // A deleted row that is still held keeps its values. Deleting it a second time finds nothing and
  // tells nothing.
  EXPECT_EQ(row->getString("name"), "Bea");
  reply(gone);
  EXPECT_EQ(take(), "");
}

TEST_F(RowsTest, WithoutEventsOnlyTheRowItselfSpeaks) {
  auto& friends = user->getRowSet("friends");
  auto row = friends.getOrCreate(1);
  follow(friends);
  follow(*row);
  int notices = 0;
  subscriptions.push_back(friends.OnFrameAfterChange.add([&] { ++notices; }));
  // The switch silences the events of the set and the row's update events, but not the row's
  // beforeDelete. The frame notice comes too, once for both changes.
  OstrandAuthority::SEND_EVENTS = false;
  friends.update({{"key", "1"}}, {{"id", 1}, {"coins", 2}});
  EXPECT_EQ(row->getInt("coins"), 2);
  friends.delete_({{"key", "1"}});
  EXPECT_EQ(take(), "row:beforeDelete ");
  stage.frame();
  EXPECT_EQ(notices, 1);
}

TEST_F(RowsTest, ManyChangesGiveOneNoticeInTheNextFrame) {
  auto row = user->personal();
  int notices = 0;
  subscriptions.push_back(row->OnFrameAfterChange.add([&](OstrandRow&) { ++notices; }));
  for (int i = 0; i < 5; ++i) row->set("in_room", i);
  EXPECT_EQ(notices, 0);
  // Five changes are gathered into one notice; the second frame shows that it is not repeated.
  stage.frame(2);
  EXPECT_EQ(notices, 1);
}

TEST_F(RowsTest, KeysAreMadeOfParts) {
  auto& scores = user->getRowSet("scores");
  EXPECT_EQ(OstrandRowSet::toKey(), "");
  EXPECT_EQ(OstrandRowSet::toKey(5), "5");
  // An empty part still gets its separator, so "a|" differs from the key "a".
  EXPECT_EQ(OstrandRowSet::toKey("a", ""), "a|");
  auto row = scores.getOrCreate(3, 7);
  // Key parts are stored as text, so 3 and "3" lead to the same row.
  EXPECT_TRUE(row->nativeData()["b"].isText());
  EXPECT_EQ(row->rowKey(), "3|7");
  EXPECT_EQ(scores.getOrCreate("3", "7"), row);
  auto personal = user->personal();
  EXPECT_EQ(user->getRowSet("personal").get(), personal);
}

TEST_F(RowsTest, NewRowsTakeThePlaceThatBecameFreeLast) {
  auto& friends = user->getRowSet("friends");
  for (const char* id : {"a", "b", "c"}) friends.getOrCreate(id);
  // The places of a and b become free in this order. d takes b's, the last one freed, then e takes
  // a's, and with none left f goes to the end: e, d, c, f.
  friends.delete_(*friends.get("a"));
  friends.delete_(*friends.get("b"));
  friends.getOrCreate("d");
  EXPECT_EQ(keys(friends), "dc");
  friends.getOrCreate("e");
  friends.getOrCreate("f");
  EXPECT_EQ(keys(friends), "edcf");
  // The neighbours form a ring, so the last row is followed by the first.
  EXPECT_EQ(friends.get("f")->next(), friends.get("e"));
  EXPECT_EQ(friends.get("e")->prev(), friends.get("f"));
}

TEST_F(RowsTest, ASetMayChangeWhileItIsWalkedThrough) {
  auto& friends = user->getRowSet("friends");
  for (int id = 0; id < 4; ++id) friends.getOrCreate(id);
  std::string seen;
  // Rows 0 and 1 are deleted while they are being visited, and the whole set is emptied at 3. The
  // walk must still reach each row once, and the current row must stay readable to the end of the
  // loop's body.
  for (OstrandRow& row : friends) {
    seen += row.getString("id");
    if (row.getInt("id") < 2) friends.delete_(row);
    if (row.getInt("id") == 3) friends.reset();
    EXPECT_NE(row.getString("id"), "");
  }
  EXPECT_EQ(seen, "0123");
}

TEST_F(RowsTest, Queries) {
  auto& friends = user->getRowSet("friends");
  EXPECT_EQ(friends.first(), nullptr);
  EXPECT_EQ(friends.max("score"), 0);
  Value scores = json(
      R"([{"score": "10", "state": 1}, {"score": 9, "state": "1"}, {"score": "abc", "state": 2},
                          {"score": -3.5}])");
  int id = 0;
  for (const Value& row : scores.list()) friends.create(row.map(), id++);
  auto found = [&](std::string_view column, std::string_view oper, const Value& value) {
    auto rows = friends.where(column, oper, value);
    return keys(*rows);
  };
  // Number 1 and text "1" are equal here. The row without a state counts as different from 1 and
  // as not in the list.
  EXPECT_EQ(found("state", "=", 1), "01");
  EXPECT_EQ(found("state", "!=", 1), "23");
  EXPECT_EQ(found("state", "in", List{1, 2}), "012");
  EXPECT_EQ(found("state", "notin", List{1, 2}), "3");
  EXPECT_EQ(found("state", "notin", List{}), "0123");
  // "abc" passes neither this comparison nor the next, although it would pass the second if it
  // were taken as 0.
  EXPECT_EQ(found("score", ">", 5), "01");
  EXPECT_EQ(found("score", "<=", 9.0), "13");
  stage.expectError("Unknown operator");
  EXPECT_EQ(found("state", "like", 1), "");
  EXPECT_EQ(friends.sort("score", true).front()->getString("id"), "0");
  EXPECT_EQ(friends.sort("score").front()->getString("id"), "3");
  EXPECT_EQ(friends.sort<std::string>("score").back()->getString("id"), "2");
  EXPECT_EQ(friends.sort<int>("state", true).front()->getString("id"), "2");
  EXPECT_THROW(friends.sort<int>("score"), std::exception);
  // In a sum "abc" adds nothing: 10 + 9 - 3.5 = 15.5.
  EXPECT_EQ(friends.sum("score"), 15.5f);
  EXPECT_EQ(friends.max("score"), 10);
  EXPECT_EQ(friends.distinct("state"), 4);  // 1, "1", 2 and the 0 of a missing column
  // Row 0 has the highest score, so its successor by score wraps around to the lowest, -3.5.
  EXPECT_EQ(friends.next(*friends.get(0), "score"), friends.get(3));

  // The result of a query has its own list of rows: one deleted afterwards stays in it.
  auto before = friends.where("state", "=", 1);
  friends.delete_(*friends.get(0));
  EXPECT_EQ(keys(*before), "01");
}

TEST_F(RowsTest, AFullRefreshLeavesWhatTheReplyWrote) {
  auto& friends = user->getRowSet("friends");
  for (int id : {1, 2, 3}) friends.getOrCreate(id);
  follow(friends);
  // Rows of the refreshed set that no instruction wrote are deleted last, after the instructions
  // ran. Row 2 is thus updated and not made anew, row 3 is deleted and added again as the reply
  // says, and row 1 goes at the end. The unknown set and the bare 5 are passed over.
  reply(R"({"rowSets": [["user", 7, "friends"], ["user", 7, "unheard_of"], 5], "ins": [
      {"0": "update", "meta": {"object": "user", "object_id": 7, "row_set": "friends", "key": "2"}, "data": {"id": 2}},
      {"0": "delete", "meta": {"object": "user", "object_id": 7, "row_set": "friends", "key": "3"}},
      {"0": "update", "meta": {"object": "user", "object_id": 7, "row_set": "friends", "key": "3"}, "data": {"id": 3}}]})");
  EXPECT_EQ(keys(friends), "23");
  EXPECT_EQ(take(),
            "beforeUpdate update2 beforeDelete3 delete3 beforeUpdate:none beforeAdd add3 update3 "
            "beforeDelete1 delete1 ");
}

TEST_F(RowsTest, WhatCannotBeAppliedKeepsNothingElseBack) {
  stage.expectError("Cannot find rowset");
  stage.expectError("Instruction unknown");
  stage.expectError("No definition of object type");
  // Each instruction stands alone: the broken ones are reported or skipped, and the last one still
  // creates user 8 with 4 coins. A table sent as a list instead of a map becomes an empty table.
  reply(R"({"ins": [
      {"0": "update", "meta": {"object": "user", "object_id": 7, "row_set": "pets", "key": "1"}, "data": {}},
      {"0": "Dance"}, "what", {"0": "update"},
      {"0": "TypeSet", "table": "odd", "data": [1, 2]},
      {"0": "update", "meta": {"object": "user", "object_id": 8, "row_set": "users", "key": ""}, "data": {"coins": 4}}]})");
  EXPECT_EQ(server.get(8, "user")->getInt("coins"), 4);
  EXPECT_EQ(TypeSelect::Select("odd")->count(), 0u);
}

TEST_F(RowsTest, NewDefinitionsCountForNewObjects) {
  reply(
      R"({"ins": [{"0": "ObjDef", "object": "user", "rowSets": {"users": [], "friends": ["name"], "pets": ["id"]}}]})");
  stage.expectError("Cannot find rowsetpets");
  // User 7 was made before "pets" was defined and does not get it, while user 9 does. The new key
  // column of "friends" does count for the old user: "Ann" lands in name.
  EXPECT_EQ((*user)["pets"], nullptr);
  EXPECT_EQ(user->getRowSet("friends").create({}, "Ann")->getString("name"), "Ann");
  EXPECT_EQ(server.get(9, "user")->getRowSet("pets").count(), 0u);
  EXPECT_THROW(user->getRowSet("pets"), std::runtime_error);
  // The index operator gives null for an unknown set, and using that null throws, whereas
  // getRowSet() throws by itself.
  EXPECT_THROW((*user)["pets"]->count(), DeadReference);
}

TEST_F(RowsTest, ASignInWithoutASessionLeavesTheOneThereWas) {
  server.afterAuth(json(R"({"userId": 7, "auth": "token"})"),
                   [](const Map& reply) { EXPECT_EQ(reply["userId"], 7); });
  EXPECT_EQ(server.me(), user);
  // A session needs both a userId and an auth. With either missing the callback still runs, with a
  // reply that has no userId, and the earlier token and user stay.
  for (const char* failed : {"{}", R"({"userId": 9})", R"({"auth": "x"})", "3"}) {
    bool called = false;
    server.afterAuth(json(failed), [&](const Map& reply) { called = reply["userId"].isNone(); });
    EXPECT_TRUE(called);
  }
  EXPECT_EQ(server.auth, "token");
  EXPECT_EQ(server.me(), user);
}

TEST_F(RowsTest, ObjectsGoThroughTextAndBack) {
  user->getRowSet("friends").create({{"name", "Ann"}}, 1);
  std::string text = server.serialize(*user);
  user->reset();
  EXPECT_EQ(user->getRowSet("friends").count(), 0u);
  // The text is read back into the user that already exists, not into a second object with the
  // same id.
  EXPECT_EQ(server.deserialze(text, true), user);
  EXPECT_EQ(user->getRowSet("friends").get(1)->getString("name"), "Ann");
}
}  // namespace
