/*
 * Plays a small market from the server's first reply to a purchase. Replies fill the user's rows
 * and the type tables, and the Market component turns one shop offer into the source that the view
 * shows. When the cost's progress or the list of friends changes, Market dispatches that source
 * again, and the view's receivers renew the people, the price and the button. The countdown runs
 * on its own refresh. The tables, the user and Game::Me have to be in place before the view
 * starts, because Market reads them at once.
 */
#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Text.h"
#include "server/transport/ServerTime.h"
#include "support/Stage.h"

namespace {
// A small market: who is there, an offer with its price, and how long it lasts. Everything in it
// follows the server.
constexpr const char* market =
    R"({"use": "parts/panel", "name": "market", "rect": {"size": [1016, 1180]},
 "components": [{"type": "TieInDispatcher"}, {"type": "Market"}],
 "slots": {"body": [
  {"name": "title", "rect": {"anchors": [0, 1, 1, 1], "pivot": [0.5, 1], "size": [0, 90]},
   "components": [{"type": "Text", "style": "title"}, {"type": "LocalizationTemplate", "typeKey": "Market.title"}]},
  {"use": "parts/list", "name": "people", "rect": {"at": [0, 60], "size": [944, 680]}, "slots": {"content": [
   {"name": "tray", "rect": {"size": [944, 0]},
    "components": [{"type": "Column", "spacing": 12, "fitHeight": true},
     {"type": "MonoTray", "ChickletTemplateDefault":
       {"use": "parts/row", "name": "person", "components": [{"type": "TieInDispatcher"}], "slots": {"body": [
        {"use": "parts/stamp", "bind": {"pictureKey": "picture"}, "rect": {"at": [-400, 2]}},
        {"use": "parts/social/name", "bind": {"style": "name", "textKey": "name"}, "rect": {"at": [-110, 23]}},
        {"use": "parts/social/line", "bind": {"style": "note", "textKey": "note"}, "rect": {"at": [-110, -24]}},
        {"use": "parts/text", "bind": {"style": "number", "textKey": "score"}, "rect": {"at": [380, 2], "size": [120, 60]}}]}}},
     {"type": "TieInReceiver", "applyTo": "TrayFill", "postProcesses": [
       {"operation": "GameDotMe"}, {"operation": "OstrandObjectToRowSet", "prop1": "friends"}]}]}]}},
  {"name": "ends", "rect": {"anchors": [0, 0, 0, 0], "pivot": [0, 0], "at": [20, 30], "size": [420, 90]},
   "components": [{"type": "Text", "alignment": "Left"}, {"type": "TieInReceiver", "refreshRate": 1, "postProcesses": [
     {"operation": "DataSourceValue", "prop1": "ends"}, {"operation": "TimeUntil"}, {"operation": "TimeToHuman"},
     {"operation": "Wrap", "prop1": "Ends in "}]}]},
  {"use": "parts/buttonPrice", "name": "buy", "rect": {"anchors": [1, 0, 1, 0], "pivot": [1, 0], "at": [-20, 20], "size": [390, 116]},
   "bind": {"textKey": "price", "icon": "icons/currency/coin", "usableKey": "canAfford", "tapKey": "buy"}}]}})";

// Joins the offer to the dispatcher on the same node. One source is kept for the component's whole
// life and brought up to date, not rebuilt.
class Market : public Component {
  DESCRIBED(Market, Component)
 public:
  void start() override {
    auto offer = TypeSelect::Select("shop", 1);
    _cost = offer->getOML("cost");
    // The source rests on the offer's own row, so the view can ask for "ends" although it is not
    // set here.
    _source = std::make_shared<TieInDataSource>(offer);
    // The price is the cell's target, 40 in this test, and it appears on the button as text. The
    // callback uses this component's cost and so relies on the component being alive.
    _source->set("price", _cost->target()).set("buy", Action([this] { _cost->charge(); }));
    _cost->activateEvents();
    // Covers a change in what the user owns, after which the button may have to open or close.
    _changed = _cost->onProgress.add(this, [this](OstrandML&) { show(); });
    // The tray finds the friends through Game::Me and not in the source, so a change there goes
    // unseen until something dispatches again. Waiting for the frame after lets several row
    // updates of one reply end in one refresh.
    _people = Game::Me->getRowSet("friends").OnFrameAfterChange.add(this, [this] { show(); });
    // The subscriptions report later changes, so the first state has to be shown by hand.
    show();
  }

 private:
  void show() {
    // Worked out again before each dispatch, since a value set on the source stays as it was until
    // it is replaced.
    _source->set("canAfford", _cost->canAfford());
    node().get<TieInDispatcher>()->dispatch(_source);
  }
  Held<OstrandML> _cost;
  Held<TieInDataSource> _source;
  // Kept as members so that the subscriptions last as long as the component.
  Subscription _changed, _people;
};
void Market::describe(Class<Market>&) {}

// Feeds a reply straight into the authority, without a connection.
void reply(const char* text) { OstrandAuthorityServer::Apply(Json::Read(text)->map()); }

TEST(MarketTest, FollowsTheServer) {
  Stage stage;
  ServerTime::set(1000);
  // The definition of the user stands before the updates that fill its row sets. The translations
  // are JSON inside a string, which the first setting asks to have parsed. There is no currency
  // row yet, so the user owns nothing.
  reply(R"({"ins": [
    {"0": "ObjDef", "object": "user", "rowSets": {"users": [], "friends": ["id"], "currencies": ["type"]}},
    {"0": "TypeSet", "table": "settings", "data": {"1": {"name": "parse_type_localizations", "value": 1},
                                                   "2": {"name": "localize_type_localizations", "value": 1}}},
    {"0": "TypeSet", "table": "languages", "data": {"1": {"code": "en", "active": 1}, "2": {"code": "fr", "active": 1}}},
    {"0": "TypeSet", "table": "localizations", "data": {"1": {"key": "Market.title",
      "translations": "{\"en\": \"Market day\", \"fr\": \"Jour de marché\"}"}}},
    {"0": "TypeSet", "table": "shop", "data": {"1": {"ends": 4665,
      "cost": [{"type": "cell", "rowSet": "currencies", "rowKey": "1", "column": "amount", "operator": ">=", "target": 40}]}}},
    {"0": "update", "meta": {"object": "user", "object_id": 1, "row_set": "users", "key": ""}, "data": {"lang": "fr"}},
    {"0": "update", "meta": {"object": "user", "object_id": 1, "row_set": "friends", "key": "1"},
     "data": {"id": 1, "name": "Ann", "note": "Sells letters", "score": 120, "picture": "icons/avatar/fox"}},
    {"0": "update", "meta": {"object": "user", "object_id": 1, "row_set": "friends", "key": "2"},
     "data": {"id": 2, "name": "Zoë", "note": "Buys vowels", "score": 75, "picture": "icons/avatar/owl"}}]})");
  // Follows the reply, which defines what a user is, and comes before the view, whose component
  // and tray both read Game::Me.
  Game::Me = OstrandAuthorityServer::Singleton().get<User>(1);
  Node* view = Template::FromJson(*Json::Read(market), "market")->make(&stage.canvas());
  stage.frame(2);
  EXPECT_EQ(stage.text("title"), "Jour de marché");
  // 4665 - 1000 = 3665 seconds, which is 1h 1m 5s; the two largest units are shown.
  EXPECT_EQ(stage.text("ends"), "Ends in 1h 1m");
  EXPECT_EQ(stage.text("buy"), "40");
  EXPECT_FALSE(view->find("body/buy")->get<Button>()->interactable());
  EXPECT_EQ(stage.node("tray").count(), 2u);
  stage.picture("market-before.png");

  // Naming friends under "rowSets" makes this reply the whole list: Ann is not in it and goes, Zoë
  // is updated and one friend is new. The currencies are not named there and are just updated.
  reply(R"({"rowSets": [["user", 1, "friends"]], "ins": [
    {"0": "update", "meta": {"object": "user", "object_id": 1, "row_set": "currencies", "key": "1"}, "data": {"type": 1, "amount": 55}},
    {"0": "update", "meta": {"object": "user", "object_id": 1, "row_set": "friends", "key": "2"},
     "data": {"id": 2, "name": "Zoë", "note": "Has bought an A", "score": 90, "picture": "icons/avatar/owl"}},
    {"0": "update", "meta": {"object": "user", "object_id": 1, "row_set": "friends", "key": "3"},
     "data": {"id": 3, "name": "مريم", "note": "Just came", "score": 10, "picture": "icons/avatar/cat"}}]})");
  stage.run(60.1f);
  // A minute later 3605 seconds are left. The minutes are zero and skipped, so the seconds move up
  // to second place.
  EXPECT_EQ(stage.text("ends"), "Ends in 1h 5s");
  // Again two, but now friends 2 and 3. Adding without removing would give three.
  EXPECT_EQ(stage.node("tray").count(), 2u);
  stage.picture("market-after.png");
  stage.tap("buy");
  // Buying takes the price from the amount at once: 55 - 40 = 15. That is less than 40, so the
  // button closes again without another reply or frame.
  EXPECT_EQ(Game::Me->getRowSet("currencies").get(1)->getInt("amount"), 15);
  EXPECT_FALSE(view->find("body/buy")->get<Button>()->interactable());
}
}  // namespace
