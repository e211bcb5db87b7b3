/*
 * Works the settings dialog, and the dialogs behind its doors, by taps and typing, then compares
 * what the screen shows with the rows the backend holds. The fixture opens the dialog from the
 * main scene and reads back typed text, switches, stored columns and the newest ticket. A fault is
 * queued with backend.next() before the action that sends the named command, so those two steps
 * must keep their order. Device kind, missing services and system answers are likewise set before
 * the step that depends on them.
 */
#include "base/Json.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/User.h"
#include "core/widgets/ToggleStateButton.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Text.h"
#include "main_screen/settings/ModalSetField.h"
#include "main_screen/settings/ModalSupport.h"
#include "main_screen/welcome/BootStrap.h"
#include "presentation/sound/MusicPlayer.h"
#include "presentation/sound/SoundPlayer.h"
#include "services/PhoneAccount.h"
#include "services/PlatformGames.h"
#include "services/Push.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"
#include "services/WebPage.h"
#include "social/referrals/ModalReferrals.h"
#include "support/Lobby.h"

namespace {
using Trouble = RealServer::Trouble;

class SettingsTest : public Lobby {
 protected:
  // Arrives only if the main scene is not there yet, so a test that must change rows or tables
  // first calls arrive() itself and then open(). An empty door stays on the settings dialog;
  // otherwise that door is touched as well. The time run at the end passes before the caller looks
  // at or taps what has been opened.
  void open(const std::string& door = "") {
    if (!Scene::Find("contextMain")) arrive();
    game.touch("buttonSettings");
    if (!door.empty()) game.touch("doors/" + door);
    game.run(0.6f);
  }
  const std::string& typed(const std::string& path) {
    return game.await(path).need<InputField>().text();
  }
  // Reads the switch as the player sees it, which may differ from the stored value while a command
  // is under way or after a refusal. Pair it with stored() to check both sides.
  bool isOn(const std::string& row) {
    return game.node(row + "/end/toggle").need<ToggleStateButton>().toggleState();
  }
  // Reads the backend's own row and not Game::Me, so a match proves that the change has reached
  // the server.
  Value stored(const char* column, const char* set = "personal") {
    return game.backend.row(game.me(), set)[column];
  }
  // Parses the fields column of the last row the query gives. A ticket must have been stored
  // before, since back() needs a result that is not empty.
  Value lastTicket() {
    return *Json::Read(
        game.backend.world().database.run("SELECT fields FROM tickets").back()[0].text());
  }
};

TEST_F(SettingsTest, NameLanguageASwitchAndLeavingTheTerms) {
  arrive();
  // Counted before the dialog opens and compared right after: looking at the settings must not
  // send a command.
  const size_t sent = game.backend.commands.size();
  open();
  EXPECT_EQ(game.backend.commands.size(), sent);
  game.picture("settings.png");
  EXPECT_EQ(game.reads("modalSettings/body/me"), Game::Me->name() + " | User ID: 1000");
  EXPECT_TRUE(game.text("modalSettings/buttons/version").starts_with("Version: "));

  // With its blanks the first text has 6 characters, within 4 to 32, yet it is refused: the length
  // is taken after trimming, which leaves 2. The second text is long enough, so only the check for
  // profanities can stop it, and it stays in the field to be corrected. The third passes with
  // exactly 4 letters and is shown without its blanks.
  game.touch("body/me/edit");
  type("StateSingleLine", "  Al  ");
  game.picture("set_name.png");
  game.touch("buttons/save");
  EXPECT_EQ(message(), "This text must be between 4 and 32 characters.");
  type("StateSingleLine", "Shit Head");
  game.touch("buttons/save");
  EXPECT_EQ(message(), "The text provided cannot be accepted because it contains profanities.");
  EXPECT_EQ(typed("StateSingleLine"), "Shit Head");
  type("StateSingleLine", " Mira ");
  game.touch("buttons/save");
  game.await([&] { return game.text("body/me/name") == "Mira"; });

  game.touch("doors/language");
  game.run(0.6f);
  game.picture("language.png");
  const std::string offered = game.reads("modalLanguageSelect/body");
  EXPECT_TRUE(
      offered.starts_with("Recommended | English | Français | ") &&
      offered.ends_with("The letters and the words on the board are English in every language."))
      << offered;
  // Child 0 is English and child 1 French, in the order of the offered text above; just the
  // current language carries the mark.
  for (int language : {0, 1})
    EXPECT_EQ(game.node("body/languages").child(size_t(language))->find("chosen")->shown(),
              language == 0);
  game.touch("modalLanguageSelect/close");
  EXPECT_TRUE(Scene::Find("modalSettings"));
  game.touch("doors/language");
  game.run(0.6f);
  // Choosing another language ends in the lobby with the settings gone, so the test waits for
  // both. The spell's name then comes from the French table, which shows that the data has changed
  // and not just the labels.
  game.tap(game.node("body/languages").child(1)->toScreen());
  game.await([] { return !Scene::Find("modalSettings") && arrived(); });
  EXPECT_EQ(TypeSelect::Select("spells", 2)->getString("name"), "Bonne idée");

  open("language");
  EXPECT_TRUE(game.node("body/languages").child(1)->find("chosen")->shown());
  game.touch("modalLanguageSelect/close");
  // Music is checked between the two touches, so a music switch that also silenced the sounds
  // would be noticed.
  game.touch("music/end/toggle");
  EXPECT_TRUE(MusicPlayer::Mute());
  EXPECT_FALSE(SoundPlayer::Mute());
  game.touch("sound/end/toggle");
  EXPECT_TRUE(SoundPlayer::Mute());
  // The column runs against its name: it becomes 1 when the switch is turned off.
  game.touch("toasts/end/toggle");
  game.await([&] { return stored("enabled_toast") == 1; });

  game.touch("doors/privacy");
  // One queued refusal covers one command, so the first round fails and the second, with the same
  // taps, goes through. The door has to stay usable after the failure. The message is in French
  // because of the language chosen above.
  game.backend.next("TermsOptOut", Trouble::Refusal);
  for (bool refused : {true, false}) {
    game.touch("leaveTerms");
    game.touch("modalConfirm/buttons/okay");
    if (refused) {
      EXPECT_EQ(message(), "Ton refus n'a pas pu être enregistré. Réessaie.");
    }
  }
  // Having left the terms, the player is back where a guest enters, and has to accept them again
  // before getting in.
  game.touch("guest");
  const Text& links = game.await("modalTermsAccept/body/links").need<Text>();
  game.run(0.6f);
  // The text holds one link at each end: its first letter leads to the terms and its last to the
  // privacy policy. A letter's place is relative to the text node, so it goes to world and then to
  // screen coordinates before it can be tapped.
  for (const auto& letter : {links.characters().front(), links.characters().back()})
    game.tap(links.node().toScreen(links.node().toWorld(letter.place.centre())));
  EXPECT_EQ(game.opened(), (std::vector{SettingHelpers::settingString("tos_url"),
                                        SettingHelpers::settingString("pp_url")}));
  // After the refusal the same button is touched again without reopening anything, so the dialog
  // must survive a failed answer.
  game.backend.next("TermsAccept", Trouble::Refusal);
  game.touch("modalTermsAccept/buttons/accept");
  EXPECT_EQ(message(), "Ta réponse n'a pas pu être enregistrée. Réessaie.");
  game.touch("modalTermsAccept/buttons/accept");
  game.await(arrived);
  EXPECT_EQ(stored("tos_accepted"), 1);
}

TEST_F(SettingsTest, ASwitchThatIsRefusedSpringsBack) {
  open();
  // The switch starts on. Half a second after the refused tap it must be on again, and not show a
  // choice the server did not take.
  game.backend.next("ToastsSet", Trouble::Refusal);
  game.touch("toasts/end/toggle");
  game.run(0.5f);
  EXPECT_TRUE(isOn("toasts"));

  game.touch("toasts/end/toggle");
  game.await([&] { return stored("enabled_toast") == 1; });
  game.touch("sound/end/toggle");
  // Closing and opening again makes the rows take their state from what was kept and not from the
  // tap. Both were turned off, so both must read off.
  game.touch("modalSettings/close");
  open();
  for (const char* row : {"toasts", "sound"}) EXPECT_FALSE(isOn(row)) << "as it was left";

  // Turning notifications off asks first, and the switch stays on until the question is confirmed.
  // Turning them on again is then refused, so the switch has to fall back to off, the other way
  // round from the toasts above.
  game.touch("notifications/end/toggle");
  EXPECT_TRUE(isOn("notifications")) << "first the question";
  game.touch("modalConfirm/buttons/okay");
  game.await([&] { return stored("notifs_disabled") == 1; });
  game.backend.next("NotifToggle", Trouble::Refusal);
  game.touch("notifications/end/toggle");
  game.run(0.5f);
  EXPECT_FALSE(isOn("notifications"));
}

TEST_F(SettingsTest, ALanguageWhoseTextsAreNotReadyIsNotOffered) {
  arrive();
  // The override is set after arriving and before the dialog opens, so the list is built without
  // row 2 and one entry remains.
  TypeSelect::SetOverrides(Map{{"languages", Map{{"2", Map{{"active", 0}}}}}});
  open("language");
  EXPECT_EQ(game.node("body/languages").count(), 1u);
}

TEST_F(SettingsTest, ALanguageThatIsRefusedIsNotShown) {
  open("language");
  game.backend.next("LangSet", Trouble::Refusal);
  game.tap(game.node("body/languages").child(1)->toScreen());
  EXPECT_EQ(message(), "The language could not be changed. Please try again.");
  EXPECT_NE(TypeSelect::Select("spells", 2)->getString("name"), "Bonne idée");
}

TEST_F(SettingsTest, ALanguageThatComesLateLeavesWhatIsOpen) {
  open("language");
  // The choice is delayed and the player moves on to the privacy dialog. The four seconds leave
  // room for the answer to come in there. If it took effect at once, that dialog would be gone and
  // its close button could not be touched; the lobby is rebuilt in French only after it has been
  // closed.
  game.backend.next("LangSet", Trouble::Delay);
  game.tap(game.node("body/languages").child(1)->toScreen());
  game.touch("doors/privacy");
  game.run(4);
  game.touch("modalPrivacySettings/close");
  game.await([] { return !Scene::Find("modalSettings") && arrived(); });
  EXPECT_EQ(TypeSelect::Select("spells", 2)->getString("name"), "Bonne idée");
  EXPECT_EQ(game.text("sharedPanelPlay/play"), "Jouer");
}

TEST_F(SettingsTest, OnAPhoneThatMustAskNotificationsAreOnOnlyAfterAYes) {
  // Each answer gets its own launch, so the coins and the switch of one round don't carry over
  // into the other.
  for (std::string answer : {"Don't allow", "Allow"}) {
    game.launch(0, answer);
    Device::Platform = Device::Kind::IPhone;
    game.answer("Not now");
    game.await("guest");
    game.give("freebies", "1", {{"last", RealGame::Noon}});
    game.give("personal", "", {{"mainTutorial", 1}});
    game.enter();
    open();
    game.picture("settings_phone.png");
    // Two questions follow each other: the game's own dialog, confirmed in both rounds, and the
    // phone's, whose answer is set just before. Only the phone's answer decides. A yes turns the
    // switch on and pays 200 coins, 500 + 200 = 700; a no leaves it off and the coins at 500.
    game.touch("notifications/end/toggle");
    game.answer(answer);
    game.touch("modalConfirm/buttons/okay");
    game.run(1);
    EXPECT_EQ(isOn("notifications"), answer == "Allow");
    EXPECT_EQ(bool(Scene::Find("modalItemsReceived")), answer == "Allow");
    EXPECT_EQ(game.backend.row(game.me(), "currencies", "1")["amount"],
              answer == "Allow" ? 700 : 500);
  }
}

TEST_F(SettingsTest, TheWelcomeScreenOffersNotificationsToWhoComesBackUntilAsked) {
  // The sessions count from 0: the first visit is spared the offer, the second gets it, and the
  // third no longer does because the question has been answered by then.
  for (int session = 0; session < 3; ++session) {
    game.launch();
    Device::Platform = Device::Kind::IPhone;
    game.answer("Not now");
    game.await("guest");
    game.give("personal", "", {{"tos_accepted", 1}});
    game.run(1);
    ASSERT_EQ(bool(Scene::Find("StateNeverAsked")), session == 1);
    if (session != 1) continue;
    game.picture("welcome_offer.png");
    game.touch("StateNeverAsked/allow");
    game.answer("Allow");
    game.touch("modalConfirm/buttons/okay");
    game.await("modalItemsReceived");
    EXPECT_TRUE(Scene::Find("StateBecameRegistered"));
  }
}

// As on a page in the browser of an iPhone.
TEST_F(SettingsTest, NothingIsOfferedThatTheDeviceHasNotGot) {
  // The offer of notifications would come on the second visit, as the test above shows, so one
  // session would prove nothing about its absence.
  for (int session = 0; session < 2; ++session) {
    game.launch();
    Device::Platform = Device::Kind::IPhone;
    // Taken away after each launch and before the welcome screen is awaited, so that screen
    // already has to do without them.
    Services::Lack<PhoneAccount, PlatformGames, Push, SocialNetwork>();
    game.await("guest");
    game.give("freebies", "1", {{"last", RealGame::Noon}});
    game.give("personal", "", {{"mainTutorial", 1}, {"tos_accepted", 1}});
    look("welcome_page");
    for (auto path : {"facebook", "apple", "StateNeverAsked"})
      EXPECT_FALSE(Scene::Find(path)) << path;
  }
  game.enter();
  game.touch("buttonFriends");
  game.await("sharedPanelFriends/doors");
  EXPECT_FALSE(Scene::Find("doors/gifts"));
  look("friends_page");
  open();
  for (auto path : {"body/facebook", "body/apple", "switches/notifications"})
    EXPECT_FALSE(Scene::Find(path)) << path;
  look("settings_page");
  game.touch("doors/privacy");
  EXPECT_FALSE(Scene::Find("rows/push"));
}

// As inside the page of a portal.
TEST_F(SettingsTest, WhereAPortalTellsNothingOfItsPlayersOneStaysTheSameGuest) {
  // Both kinds of address are tried, and the id to compare with starts afresh for each. The first
  // session only remembers the id; the second must come up with the same one although no service
  // names the player.
  for (std::string query : {"a=1", "kongregate=1"}) {
    std::string before;
    for (int session = 0; session < 2; ++session) {
      game.launch(0, query);
      Device::Platform = Device::Kind::Browser;
      WebPage::OpenedAt = "https://portal.example/?" + query;
      Services::Lack<SocialNetwork, WebPage>();
      game.await([] { return BootStrap::Complete.get(); });
      if (session) {
        EXPECT_EQ(Game::Me->id(), before) << query;
      }
      before = Game::Me->id();
    }
    game.enter();
    game.goOnFor(2);
    // Without a name from the portal the player must still end up with a proper one, not the
    // numbered placeholder.
    EXPECT_FALSE(Game::Me->name().starts_with("Player ")) << query;
    ModalReferrals::Make();
    EXPECT_FALSE(Scene::Find("modalReferrals/body/ways/portal")) << query;  // it would do nothing
  }
}

TEST_F(SettingsTest, EveryDoorLeadsSomewhere) {
  Device::Platform = Device::Kind::IPhone;
  game.answer("Not now");
  // This door opens a page outside the game, hence one opened address. The link inside the support
  // dialog below makes it two.
  open("faq");
  EXPECT_EQ(game.opened().size(), 1u);
  // The store's answer is set before the button is touched, so restoring fails and the player has
  // to be told.
  game.answer("The store does not answer");
  game.touch("buttons/restore");
  EXPECT_EQ(message(), "We could not restore any purchases at this time.");
  game.touch("doors/codes");
  game.touch("modalBonusCode/close");
  game.touch("doors/support");
  game.touch("faq/open");
  EXPECT_EQ(game.opened().size(), 2u);
  game.touch("issue/choice");
  game.run(0.6f);
  game.picture("support_choice.png");
  game.tap(game.node("choice/list/lines").child(2)->toScreen());
  EXPECT_EQ(game.text("issue/choice/label"), "A purchase didn't arrive");
  game.touch("modalSupport/close");
  game.touch("doors/privacy");
  game.touch("usage/StateOptOut/leave");
  EXPECT_TRUE(message().ends_with("The statistics stay on this machine."));
}

TEST_F(SettingsTest, ThePrivacyRowsShowWhatTheServerHolds) {
  Device::Platform = Device::Kind::Android;
  game.answer("Not now");
  open("privacy");
  for (auto [row, column] :
       {std::pair{"rows/push", "optout_notif"}, {"rows/ads", "targeted_ads_opted_out"}}) {
    auto shown = [&] { return game.node(row).need<MonoStateMachine>().currentStateObject(); };
    // Each row starts joined, so the taps go leave, join, leave and the column 1, 0, 1: it records
    // being out, not being in. The current state is looked up anew at each step, because the row
    // swaps the state object that holds the button.
    for (int out : {1, 0, 1}) {
      game.tap(shown()->find(out ? "leave" : "join")->toScreen());
      // Checked before any time runs: the row must show at once that it is waiting, which also
      // takes the button away until the answer is there.
      EXPECT_EQ(shown()->name, "StateLoading");
      game.run(0.3f);
      EXPECT_EQ(stored(column), out);
    }
  }
  game.picture("privacy.png");
  game.touch("rows/terms");
  game.touch("rows/policy");
  EXPECT_EQ(game.opened().size(), 2u);
}

TEST_F(SettingsTest, WhoWantsNoNotificationsGetsNoneAlsoAfterARestart) {
  Device::Platform = Device::Kind::Android;
  game.answer("Not now");
  open("privacy");
  auto tap = [&](const char* way) {
    const Node& row = game.node("rows/push");
    game.tap(row.need<MonoStateMachine>().currentStateObject()->find(way)->toScreen());
    game.run(0.3f);
  };
  auto theyCome = [] { return LocalStore::Int("push.consent") == 1; };
  // The row starts joined, so it has to be left once before there is a join button to tap.
  tap("leave");
  tap("join");
  EXPECT_TRUE(theyCome());
  tap("leave");
  EXPECT_FALSE(theyCome());
  // The mark on the device must follow the server's answer and not the tap; otherwise
  // notifications would come while the row still says no.
  game.backend.next("NotifOptStatus", Trouble::Refusal);
  tap("join");
  EXPECT_FALSE(theyCome()) << "as the row says";
  // Starting again must not put the consent back.
  game.start(60);
  EXPECT_FALSE(theyCome());
}

TEST_F(SettingsTest, ATicketThatIsRefusedStaysToBeSentAgain) {
  arrive();
  game.give("personal", "", {{"first_name", "Mira"}});
  // Hiding row 2 pulls place and id apart: place 3 in the list now stands for category 5. Sending
  // the place instead of the id would show up in the ticket.
  TypeSelect::SetOverrides(Map{{"support_categories", Map{{"2", Map{{"visible", 0}}}}}});
  open("support");
  EXPECT_EQ(typed("email/input"), "");
  // The checks come one at a time, the email before the subject, and neither attempt sends a
  // ticket, as the count of 2 further down confirms.
  game.touch("buttons/send");
  EXPECT_EQ(message(), "Please enter a valid email so we can reply.");
  type("email/input", "mira@example.com");
  game.touch("buttons/send");
  EXPECT_TRUE(message().starts_with("Your subject "));
  game.node("issue/choice").need<DropDown>().setPosition(3);
  type("subject/input", "A word for your list");
  type("message/input", "The game did not take my word in round 4. Could you have a look?");
  // The message has 64 characters, and 500 - 64 = 436.
  EXPECT_EQ(game.text("message/left"), "436");
  game.run(0.6f);
  game.picture("support.png");

  game.backend.next("SupportTicketCreate", Trouble::Refusal);
  game.touch("buttons/send");
  EXPECT_EQ(message(), "Your message was not sent. Please try again.");
  EXPECT_EQ(typed("subject/input"), "A word for your list");
  // The delay keeps the first sending under way while the button is tapped again. The second tap
  // must add nothing: one refused and one delayed command make 2. The contact details go out once,
  // although the ticket was sent twice.
  game.backend.next("SupportTicketCreate", Trouble::Delay);
  game.touch("buttons/send");
  game.tap("buttons/send");
  EXPECT_EQ(message(), "Sent!\n\nWe'll get back to you soon!");
  EXPECT_FALSE(Scene::Find("modalSupport"));
  EXPECT_EQ(game.backend.count("SupportTicketCreate"), 2);
  EXPECT_EQ(game.backend.count("SetContactInfo"), 1);
  EXPECT_EQ(lastTicket()["supportCategoryTypeId"], 5) << "the row, not its place in the list";
  // The form has no first name typed in, and sending the contact details must not wipe the one
  // already stored.
  EXPECT_EQ(stored("first_name"), "Mira");
}

TEST_F(SettingsTest, AReportNamesThePlayerAndCarriesTheEvidence) {
  arrive();
  // With an address on record the player types just the message. Category and subject are not
  // chosen either; they follow from the reason given to Make, and the evidence is added below the
  // player's words.
  game.give("personal", "", {{"email", "mira@example.com"}});
  ModalSupport::Make(*OstrandAuthorityServer::Singleton().get<User>(1234),
                     ModalSupport::ReportReason::Chat, "Boo");
  game.run(0.6f);
  game.picture("report.png");
  type("message/input", "Look");
  game.touch("buttons/send");
  message();
  EXPECT_EQ(lastTicket()["reportedId"], 1234);
  EXPECT_EQ(lastTicket()["supportCategoryTypeId"], 7);
  EXPECT_EQ(lastTicket()["subject"], "Inappropriate Chat Messages");
  EXPECT_EQ(lastTicket()["message"], "Look<br><br> Additional Info: <br>Boo");
}

TEST_F(SettingsTest, HelpCanBeAskedForWhileTheGameLoads) {
  // Every command is delayed from before the launch, so loading lasts long enough for the help
  // button to be used.
  game.backend.trouble = [](const std::string&) { return Trouble::Delay; };
  game.launch();
  game.touch("SharedLoading/help");
  game.await("modalSupport");
  // There is no player object yet, so the dialog has to work without one, and the address is typed
  // by hand.
  EXPECT_FALSE(Game::Me);
  type("email/input", "mira@example.com");
  type("subject/input", "Stuck");
  type("message/input", "It loads and loads.");
  game.touch("buttons/send");
  EXPECT_TRUE(message().starts_with("Sent!"));
}

TEST_F(SettingsTest, AFieldOfSeveralLinesKeepsItsBlanksAndItsLimit) {
  arrive();
  std::string saved;
  // The limit is 8 characters. The leading blank and the line break both count and are kept,
  // unlike in a name: blank, T, e, a, break, t, i, m make 8, and the rest is cut off.
  ModalSetField::Make(
      "", "News", [&](const std::string& text) { saved = text; },
      ModalSetField::EditType::MultiLine, 8, 0, false, CanvasManager::Layer::TopMost);
  type("StateMultiLine", " Tea\ntime at five");
  EXPECT_EQ(game.text("modalSetField/body/left"), "0");
  game.touch("buttons/save");
  EXPECT_EQ(saved, " Tea\ntim");
}
}  // namespace
