/*
 * Plays through what helps a player along: the spell collection, the hint list with the lamp that
 * tells the opponent about it, and the coach. Most tests use a lobby fixture with a table on top,
 * tap through the real dialogs and then compare the texts on screen with the rows on the server.
 * The lamp is tested by sending and replaying room events, and once in a match with a rival who
 * can leave. Time is driven by hand, so the waits between the steps decide which animation or
 * remark has been reached.
 */
#include <set>

#include "core/dialogs/MonoModal.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Scroll.h"
#include "match/board/GameBoardManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "spells/SpellMatch.h"
#include "spells/casting/Spell.h"
#include "spells/coach/SmartAssistant.h"
#include "spells/collection/ChickletSpell.h"
#include "spells/collection/ModalSpellRarityInfo.h"
#include "spells/hint/InspirationManager.h"
#include "spells/hint/OpponentInspire.h"
#include "support/Lobby.h"
#include "support/MatchScene.h"
#include "support/Table.h"

namespace {
using HintCode = SocketQueue::EventCode;

// Needs an OpponentInspire in the scene, so it can be called only while a match is shown. It takes
// no arguments, which lets it serve as a condition for await and until.
bool lampBurns() { return Scene::First<OpponentInspire>()->node().find("sparks")->shown(); }

// Looks an item up by the id in its data, not by its place in the list. Throwing turns a missing
// item into a plain test failure instead of a null access.
ChickletSpell& spellItem(int spellType) {
  for (ChickletSpell* item : Scene::All<ChickletSpell>())
    if (item->lastDataSource()->getInt("id") == spellType) return *item;
  throw std::runtime_error("No such item");
}

Vector itemOf(int spellType) { return spellItem(spellType).node().toScreen(); }

class Help : public Lobby {
 protected:
  // Gives 0 when the column holds no number, so an expected 0 does not prove that the row exists.
  int stored(const char* set, const char* key, const char* column = "amount") {
    return game.backend.row(game.me(), set, key)[column].toInt().value_or(0);
  }
  // Calls the handler directly instead of touching the button, then gives the dialog a second to
  // open.
  void tapHint() {
    Context::Get<HumanInterfaceManager>()->onTapInsire();
    game.run(1);
  }
  // Cuts the line at its first colour tag, so the tests compare the plain beginning. Without a tag
  // find() returns npos and the whole line is kept.
  std::string coachSaysAfter(float seconds) {
    game.run(seconds);
    std::string line = game.text("sharedTutorialDialog/container/text");
    return line.substr(0, line.find("<color"));
  }
  // Pressing for 0.6 seconds counts as a long tap, which changes the favourite and does not open
  // the card.
  void hold(int spellType) {
    game.press(itemOf(spellType));
    game.run(0.6f);
    game.lift();
    game.run(0.2f);
  }

  // The base class is built first, so game exists when the table receives it.
  Table table{game};
};

TEST_F(Help, ASpellIsUnlockedFavouredBoughtAndSold) {
  settleIn();
  // The card is owned but still locked; opening the collection is what unlocks it, as checked
  // below.
  game.give("spells", "1", {{"amount", 1}, {"unlocked", 0}, {"seen", 0}, {"favourite", 0}});
  game.give("currencies", "6", {{"amount", 7}});
  game.enter();
  game.await(arrived);
  game.touch("sharedMainNavigator/buttonSpells");
  game.run(2);
  EXPECT_EQ(stored("spells", "1", "unlocked"), 1);
  game.picture("spells_panel.png");
  // The server refuses the favourite that the long tap asks for, so the heart has to go back to
  // empty. The touch on StateHeartOff further down relies on that.
  game.backend.next("SpellFavourite", RealServer::Trouble::Refusal);
  hold(1);
  EXPECT_FALSE(Scene::Find("modalSpellInteract")) << "a long tap is no tap";

  game.tap(itemOf(1));
  game.run(1);
  game.picture("spells_owned.png");
  EXPECT_EQ(game.text("modalSpellInteract/ribbon"), "Snooze");
  EXPECT_EQ(game.text("modalSpellInteract/body/description"), "Adds 30 seconds to this turn.");
  EXPECT_EQ(game.text("card/spell/count"), "x1");
  EXPECT_EQ(game.reads("modalSpellInteract/body/trade"), "You have | 7 | Sell | 1 | Buy | 3");
  game.touch("card/spell/heart/StateHeartOff");  // the refusal has left it empty
  game.run(0.2f);
  game.backend.next("SpellBuy", RealServer::Trouble::Refusal);
  // The first purchase is refused and its message dismissed, the second succeeds, and then both
  // cards are sold. The currency goes from 7 to 4, 5 and 6, and the count from 1 to 2, 1 and 0.
  for (const char* button :
       {"buttonBuy", "modalMessage/buttons/okay", "buttonBuy", "buttonSell", "buttonSell"}) {
    game.touch(button);
    game.run(0.3f);
  }
  EXPECT_EQ(stored("currencies", "6"), 7 - 3 + 2);
  EXPECT_EQ(game.text("card/spell/count"), "x0");
  EXPECT_LT(game.node("card/spell/card").need<Image>().colour().r, 0.7f)
      << "a card of which there is none is grey";
  EXPECT_FALSE(game.node("buttonSell").need<Button>().usable());
  // Both columns are flags of 0 or 1, so a sum of 2 means that both are set.
  EXPECT_EQ(stored("spells", "1", "favourite") + stored("spells", "1", "seen"), 2);

  // With nothing to pay with, the same button leads to the quick purchase.
  game.give("currencies", "6", {{"amount", 0}});
  game.touch("buttonBuy");
  game.await("modalQuickBuy", 2);

  // Closes and opens the card faster than its animations run. Afterwards every item must have its
  // spell back under "home", or the collection would show holes.
  for (int hurried = 0; hurried < 2; ++hurried) {
    MonoModal::CloseAll();
    game.run(0.2f);
    game.tap(itemOf(1));
    game.run(0.2f);
  }
  MonoModal::CloseAll();
  game.run(1);
  for (ChickletSpell* item : Scene::All<ChickletSpell>()) EXPECT_TRUE(item->find("home/spell"));
  ModalSpellRarityInfo::Make(2);
  game.run(0.5f);
  game.picture("spells_rarity.png");
}

TEST_F(Help, TheCollectionTellsWhatIsNewAndHidesWhatIsNotFoundYet) {
  settleIn();
  // Type 2 is unlocked but not yet seen, type 3 is not found yet. The first must carry the mark
  // for new, the second must not.
  game.give("spells", "2", {{"amount", 1}, {"unlocked", 1}, {"seen", 0}, {"favourite", 0}});
  game.give("spells", "3", {{"amount", 0}, {"unlocked", 0}, {"favourite", 0}});
  game.enter();
  game.await(arrived);
  game.touch("sharedMainNavigator/buttonSpells");
  game.run(2);
  auto isNew = [](int spellType) { return spellItem(spellType).find("new")->shown(); };
  // Opens the card, reads its description and closes it again. Looking has an effect: it takes the
  // mark for new away, so the mark is checked before the first call.
  auto lookAt = [&](int spellType) {
    game.tap(itemOf(spellType));
    game.run(0.6f);
    const std::string told = game.text("modalSpellInteract/body/description");
    MonoModal::CloseAll();
    game.run(0.6f);
    return told;
  };
  EXPECT_TRUE(isNew(2) && !isNew(3));
  EXPECT_NE(lookAt(2).find_first_not_of("? "), std::string::npos);
  EXPECT_FALSE(isNew(2));
  // Nothing but question marks and spaces is left of the text, so npos means that the description
  // is hidden.
  EXPECT_EQ(lookAt(3).find_first_not_of("? "), std::string::npos);

  // A maximum of 0 makes the very first favourite one too many, without having to fill the list.
  TypeSelect::Select("settings", Setting::FavouriteSpellsMax)->setOverrides({{"value", "0"}});
  hold(2);
  EXPECT_EQ(message(), "You've reached the maximum number of favourite spells!");
}

TEST_F(Help, APlayerWithoutSpellsPlaysOpensAPackAndIsDealtHisFavourite) {
  settleIn();
  table.begin();
  EXPECT_TRUE(table.me().spells().empty());
  game.enter();
  game.touch("modalConfirm/buttons/cancel");  // the match may wait
  game.await(arrived);
  game.give("spell_packs", "2", {{"amount", 1}});
  game.touch("modalPackOpen/StateSkippable/skip");
  game.await("modalPackOpen/StateDone");
  game.run(2);
  game.picture("spells_pack.png");
  // What the pack contains is not fixed, so the type is read from the first card and used for the
  // rest of the test.
  Node& first = *game.node("modalPackOpen/sheet/window/cards").child(0);
  const int type = first.need<ChickletSpell>().lastDataSource()->getInt("id");
  EXPECT_EQ(stored("spells", std::to_string(type).c_str(), "unlocked"), 1);
  // The card hides its count in the pack but shows it once it is inspected, which is checked after
  // the tap.
  EXPECT_FALSE(first.find("home/spell/count")->shown());

  game.tap(first.toScreen());
  game.run(1);
  game.picture("spells_pack_inspected.png");
  EXPECT_TRUE(game.node("modalSpellInteract/body/window/card/spell/count").shown());
  game.touch("card/spell/heart/StateHeartOff");
  MonoModal::CloseAll();  // the card's item goes too
  game.run(1);
  // A second match is begun because the first was dealt before the player had any spell. The
  // favourite must be there exactly once.
  table.begin();
  EXPECT_EQ(std::ranges::count(table.me().spells(), type, &Spell::typeId), 1);
}

TEST(HintLamp, BurnsWhileTheOpponentReadsTheList) {
  SpellMatch game;
  game.host({});
  Context::Get<InspirationManager>()->tapInspire();
  game.touch("modalInspiration/body/list/help");
  MonoModal::CloseAll();
  game.run(1);
  // Reading the list oneself lights no lamp on one's own screen; it does put one opening and one
  // closing event on the tape, though the help page was visited in between.
  EXPECT_FALSE(lampBurns());
  for (auto code : {HintCode::InpsireOpened, HintCode::InpsireClosed})
    EXPECT_EQ(std::ranges::count(game.tape(), uint8_t(code), &RoomEvent::code), 1);

  game.peerSends(HintCode::InpsireOpened, 2);
  game.await(lampBurns);
  game.run(1);
  game.picture("hint_lamp.png");
  game.tap(game.pixel(Scene::First<OpponentInspire>()->node().worldPosition()));
  game.await("modalMessage", 1);
  EXPECT_TRUE(game.text("modalMessage/body").ends_with(" is looking at a hint."));
  game.peerSends(HintCode::InpsireClosed, 2);
  game.await([] { return !lampBurns(); });
}

using KilledReader = MatchScene;
// Covers the two ways in which a closing event could be missed. First the app is restarted with
// the list open, and closing must still be heard; then the rival leaves while reading, and the
// lamp must go out without his event.
TEST_F(KilledReader, LeavesNoLampBurning) {
  playRival();
  game.touch("inspireArea/inspire");
  until([&] { return heard(Code::InpsireOpened) == 1; });
  restartApp(1);
  until([&] { return heard(Code::InpsireClosed) == 1; }, 5);

  rivalSends(Code::InpsireOpened, 2);
  until(lampBurns);
  rivalLeaves();
  until([] { return !lampBurns(); }, 2);
}

TEST(FromTheCollectionToTheHint, AFavouriteIsDealtAndTheOtherDeviceSeesTheListOpenAndClose) {
  SpellMatch game;
  auto stock = [&](const char* set, const char* key) {
    return game.backend.row(game.me(), set, key)["amount"];
  };
  game.start();
  game.give("freebies", "1", {{"last", RealGame::Noon}});
  for (int type = 1; type <= 12; ++type) game.give("spells", std::to_string(type), {{"amount", 1}});
  game.give("currencies", "6", {{"amount", 3}});
  game.give("currencies", "5", {{"amount", 2}});
  game.enter();
  game.touch("sharedMainNavigator/buttonSpells");
  game.run(2);
  game.tap(itemOf(1));
  // Makes type 1 a favourite, then buys one and sells one. The stock ends at 1 + 1 - 1 = 1 and the
  // currency at 3 - 3 + 1 = 1.
  for (const char* button :
       {"card/spell/heart/StateHeartOff", "buttonBuy", "buttonSell", "modalSpellInteract/close"}) {
    game.touch(button);
    game.run(0.5f);
  }
  EXPECT_EQ(stock("spells", "1"), 1);
  EXPECT_EQ(stock("currencies", "6"), 1);

  game.host({});
  const std::set<int> dealt{SpellMatch::card(0).typeId, SpellMatch::card(1).typeId,
                            SpellMatch::card(2).typeId};
  // Twelve types are in stock for three cards, so it is being the favourite that makes type 1
  // certain.
  EXPECT_TRUE(dealt.contains(1));
  game.touch("inspireArea/inspire");
  game.await("modalInspiration");
  game.run(0.5f);
  game.tap(game.node("modalInspiration/body/letters").child('E' - 'A')->toScreen());
  EXPECT_TRUE(game.text("columns/words1").starts_with("GUERDONS\n"));
  game.frame(2);
  const float thumbAtFirst = game.node("bar/thumb").toScreen().y;
  game.look("hint");
  game.node("list/window").need<Scroll>().setNormalised({0, 0});
  game.frame();
  // Screen y grows upwards, so scrolling to the end makes the thumb's y smaller.
  EXPECT_LT(game.node("bar/thumb").toScreen().y, thumbAtFirst - 500);
  EXPECT_TRUE(game.text("columns/words3").ends_with("\nUN\nUS"));
  game.look("hint_end");
  game.touch("modalInspiration/close");
  game.touch("inspireArea/inspire");
  game.await("modalInspiration");
  game.run(0.5f);
  // Copied while the list is open, so that the replay below stops with the lamp lit. The closing
  // event is taken from the later tape and sent by hand.
  const SpellMatch::Tape whileOpen = game.tape();
  game.touch("modalInspiration/close");
  game.run(0.5f);
  // The list was opened twice in the turn, but just one of the 2 credits is gone.
  EXPECT_EQ(stock("currencies", "5"), 1);
  const RoomEvent last = game.tape().back();

  game.watch(whileOpen);
  game.await(lampBurns, 2);
  game.peerSends(HintCode(last.code), last.data[SocketQueue::Content]);
  game.await([] { return !lampBurns(); }, 2);
}

TEST_F(Help, OnePaymentOpensTheWordListUntilTheTurnEnds) {
  table.begin();
  table.hold("CATQQQQ");
  const int credits = stored("currencies", "5");
  EXPECT_EQ(game.alpha("inspireArea/corner/price"), 1);
  EXPECT_TRUE(Scene::Find("inspireArea/hintReceiver/icon")) << "new hints fly there";
  tapHint();
  EXPECT_EQ(game.alpha("inspireArea/corner/price"), 0) << "it is paid";
  EXPECT_EQ(game.text("columns/words1").substr(0, 3), "ACT");
  game.tap(game.node("modalInspiration/body/letters").child(18)->toScreen());  // S
  EXPECT_EQ(game.text("columns/words1").substr(0, 4), "ACTS");
  const Node& letters = game.node("modalInspiration/body/letters");
  auto chosen = [&] {
    return std::ranges::count_if(letters.children(), [](const Node* letter) {
      const Node* tick = letter->find("content/StateFocus");
      return tick && tick->shown();
    });
  };
  // Choosing O replaces S instead of adding to it, hence a single tick.
  game.tap(letters.child('O' - 'A')->toScreen());
  EXPECT_EQ(game.text("columns/words1").substr(0, 4), "ATOC");
  EXPECT_EQ(chosen(), 1);
  game.tap(letters.child('O' - 'A')->toScreen());
  EXPECT_EQ(game.text("columns/words1").substr(0, 4), "ACT\n") << "a second tap takes it back";
  game.picture("hint_words.png");
  EXPECT_FALSE(Scene::Find("bar/thumb")) << "all words are in view";
  game.tap("list/window");
  game.run(0.5f);
  EXPECT_FALSE(Scene::Find("modalInspiration"));
  // Without the tile in slot 1 the rack forms no word, so the list has to be empty.
  table.inSlot(1).lockForTurns(1);
  tapHint();
  EXPECT_TRUE(Scene::Find("list/none")) << "a locked tile is no help";

  // The game is started anew in the middle of the paid turn. The credits below show that the
  // payment outlasts this: three openings so far, one credit spent.
  game.start();
  Game::reloadScene("contextPlay");
  table.awaitMyTurn();
  table.hold("QQQQQQQ");
  tapHint();
  EXPECT_TRUE(Scene::Find("list/none"));
  game.picture("hint_none.png");
  EXPECT_EQ(stored("currencies", "5"), credits - 1);
  // The payment ends with the turn, so this waits for the turn to run out.
  game.await([] { return !Context::Get<InspirationManager>()->isPaid(); }, 200);

  tapHint();
  MonoModal::CloseAll();
  game.await([] { return !Context::Get<InspirationManager>()->isPaid(); }, 200);
  // The second hint was paid for above, so this would be the third. It is refused and costs
  // nothing: two credits are gone in the end.
  tapHint();
  EXPECT_EQ(game.text("modalMessage/body"), "You can only use 2 hints per game.");
  EXPECT_EQ(stored("currencies", "5"), credits - 2);
}

TEST_F(Help, TheCoachAsksForASecondLetterAndPraisesAWord) {
  game.start();
  // The number of matches that the coach will still attend. It is set before the match begins and
  // has dropped to 0 by the end of the test.
  SmartAssistant::GamesActive = 1;
  table.begin();
  table.hold("CATSRXE");
  table.lay("A", 4, 4);
  EXPECT_EQ(coachSaysAfter(6.5f), "Your word must be 2 letters or more.");
  table.lay("T", 5, 4);
  EXPECT_EQ(coachSaysAfter(6.5f), "\"AT\" is a great word\nTap submit.");
  tapHint();
  game.picture("coach_under_hint.png");
  game.touch("modalInspiration/close", 2);  // just where the coach's box is
  EXPECT_EQ(*SmartAssistant::GamesActive, 0) << "the next match is played without him";
}

// Both words run through the middle square, and just the real one may stay. The invalid one is
// still there after 8 seconds without a touch and is back in the rack after 14.
TEST_F(Help, TheCoachTakesBackOnlyLettersThatNobodyTouches) {
  for (const char* word : {"CARE", "CXRE"}) {
    game.start();
    SmartAssistant::GamesActive = 1;
    table.begin();
    table.hold("CATSRXE");
    game.run(35);
    table.lay(word, 3, 4);
    // Counts the empty slots of the rack, which equals the letters lying on the board.
    auto laid = [&] { return std::ranges::count(Table::Rack(table.me()), '.'); };
    game.run(8);
    EXPECT_EQ(laid(), 4) << "he may go on";
    game.run(6);
    EXPECT_EQ(laid(), word == std::string("CARE") ? 4 : 0);
  }
}

// The letters stay where they are from step to step, so each remark follows from the whole
// placement: C alone misses the middle, C and X share no line, and moving C beside X makes "XC".
TEST_F(Help, TheCoachNamesTheBrokenRuleAndAtLastAWord) {
  game.start();
  SmartAssistant::GamesActive = 1;
  table.begin();
  table.hold("CATSRXE");
  EXPECT_FALSE(Scene::Find("sharedTutorialDialog")) << "the shade of the banner would lie over it";
  game.await([] { return !Scene::Find("sharedPreRound"); });
  EXPECT_EQ(coachSaysAfter(1.5f), "It's your turn.\nMake a word.");
  table.lay("C", 0, 3);
  EXPECT_EQ(coachSaysAfter(6.5f), "The first word must go through the middle square.");
  EXPECT_GT(table.cell(4, 4).visual->transform().scale().x, 1.1f) << "which shows itself";
  table.lay("X", 4, 4);
  EXPECT_EQ(coachSaysAfter(6.5f), "All letters must be placed in a single line.");
  table.drag(Table::At(table.cell(0, 3)), Table::At(table.cell(5, 4)));
  EXPECT_EQ(coachSaysAfter(6.5f), "\"XC\" is not a real word!");
  // After the last remark the coach waits a while before he shows a word himself, so the test
  // waits for the ghost letters rather than for a fixed time.
  game.await([] { return Context::Get<GameBoardManager>()->isGhosting(); });
  EXPECT_TRUE(coachSaysAfter(1).starts_with("How about"));
  EXPECT_TRUE(table.cell(4, 4).ghostLetter()) << "it lies where it may";
  // A full rack shows that X and C were taken back before the suggestion was shown.
  EXPECT_EQ(Table::Rack(table.me()).find('.'), std::string::npos);
  game.picture("coach.png");
  // Leaving the match must take the coach's box away as well.
  Game::reloadScene("contextMain");
  game.run(1);
  EXPECT_FALSE(Scene::Find("sharedTutorialDialog"));
}
}  // namespace
