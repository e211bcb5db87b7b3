/*
 * Takes clubs through founding, searching, joining, editing, promoting, kicking and leaving on the
 * game's own screens, and compares what they show with the rows the backend holds. The fixture
 * founds a club by way of its dialog, while change() works on the same club at the server without
 * telling the client, which is how a second officer or a full house is brought in. Tests reopen
 * the club when the screen should know of such a change and leave it open when it should be out of
 * date. Members' rows are reached by the names that rowOf() gives them.
 */
#include "backend/people/Club.h"
#include "core/lists/MonoTray.h"
#include "core/root/User.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Scroll.h"
#include "engine/ui/Text.h"
#include "main_screen/events/EventSync.h"
#include "server/commands/ServerBase.h"
#include "social/card/ModalPlayerCard.h"
#include "social/chat/SharedChatClient.h"
#include "social/clubs/ModalAllianceCard.h"
#include "social/clubs/ModalAllianceCreate.h"
#include "social/clubs/ModalAllianceInfo.h"
#include "social/clubs/ModalAllianceNewsUpdated.h"
#include "social/clubs/ModalAllianceSearch.h"
#include "social/people/PicturePicker.h"
#include "support/Lobby.h"
#include "support/Neighbour.h"
#include "support/Wanderer.h"

using Trouble = RealServer::Trouble;

namespace {
const std::string about = "modalAllianceInfo/StateInfo/page/content/",
                  members = "StateMembers/list/content";
const std::string tryAgain = "There was an error. Please try again.";

class Clubs : public Lobby {
 protected:
  // Founding costs 500, so 600 pays for one club and leaves 100. It returns when the head of the
  // new club's screen exists, and edit() relies on that screen being open.
  void found(const std::string& name = "Paper Boats") {  // and its screen is open
    arrive();
    game.give("currencies", "1", {{"amount", 600}});
    ModalAllianceCreate::Make();
    type("modalAllianceCreate/body/name/input", name);
    game.touch("modalAllianceCreate/buttons/create");
    game.await(about + "head");
  }
  // Goes through the dialog as an officer would, so the part's edit button must be there for the
  // player's rank. The name is typed into a single line, other parts into a field of several. The
  // half second at the end lets the save reach the server.
  void edit(const std::string& what, const std::string& text) {
    game.touch(about + what + "/edit");
    type(what == "head/body" ? "modalSetField/body/StateSingleLine"
                             : "modalSetField/body/StateMultiLine",
         text);
    game.touch("modalSetField/buttons/save");
    game.run(0.5f);
  }
  // Changes the player's club directly in the backend's rows; he must be in one. The client is not
  // told, so its copy is out of date afterwards until something loads it again.
  void change(const std::function<void(backend::Club&)>& work) {
    game.backend.change([&](backend::Rows& rows) {
      auto club = backend::Club::Find(game.backend.world(), rows, Game::Me->getInt("alliance"));
      work(club.value());
    });
  }
  // The frame lets the closed dialogs go before a new one of the same name opens, otherwise a path
  // could still lead into the old one. Half a second then covers loading the tab.
  void reopen(const std::string& tab) {
    MonoModal::CloseAll();
    game.frame();
    ModalAllianceInfo::Make();
    game.touch("modalAllianceInfo/tabs/" + tab);
    game.run(0.5f);
  }
  std::string rowOf(const std::string& name) {  // its path
    for (Node* row : game.node(members).children()) {
      // Rows without children have no name to read and are passed over. Finding the row also
      // renames it, so that rowOfPip works as a path from then on, until the list is built anew.
      if (row->count() && row->find("who/name")->need<Text>().text() == name)
        return row->name = "rowOf" + name;
    }
    return "nobody";
  }
  // Tries the centre of each letter on the screen until one answers with the wanted id, so the
  // point can be tapped as it is. It throws when no letter does, which a test uses to show that a
  // link is absent.
  Vector link(const std::string& id) {  // where it is on the screen
    for (Text* text : Scene::All<Text>()) {
      for (const auto& letter : text->characters()) {
        const Vector at = text->node().toScreen(text->node().toWorld(letter.place.centre()));
        if (text->linkAt(at) == id) return at;
      }
    }
    throw std::runtime_error("No link to " + id);
  }
  void confirm() { game.touch("modalConfirm/buttons/okay"); }
};
}  // namespace

TEST_F(Clubs, FoundingChargesOnceAndTellsWhatIsWrongWithAName) {
  arrive();
  game.give("currencies", "1", {{"amount", 1200}});
  ModalAllianceCreate::Make();
  const std::pair<const char*, const char*> refused[] = {{"Ab", "between 3 and 16"},
                                                         {"night owls", "already been taken"},
                                                         {"Shit Happens", "profanities"}};
  for (auto [name, why] : refused) {
    type("modalAllianceCreate/body/name/input", name);
    game.touch("modalAllianceCreate/buttons/create");
    EXPECT_PRED_FORMAT2(testing::IsSubstring, why, message());
  }
  // Twenty characters, of which 16 are kept. That cut ends on the space after the third word,
  // which is trimmed too, so the name reads back as Paper Boats and.
  type("modalAllianceCreate/body/name/input", "Paper Boats and more");
  game.touch("who/rules/passcode");
  look("club_create");
  // The delay holds the first answer back, so the second touch falls into the time when the
  // founding is still under way.
  game.backend.next("AllianceCreate", Trouble::Delay);
  game.touch("modalAllianceCreate/buttons/create");
  game.touch("modalAllianceCreate/buttons/create");

  game.await(about + "door/passcode");
  // Create has been touched five times by now, three times for refused names and twice for the
  // last one, but three commands have arrived. The balance tells the same: 1200 less one price of
  // 500 is 700, and a second club would have left 200.
  EXPECT_EQ(game.backend.count("AllianceCreate"), 3);
  EXPECT_EQ(game.backend.row(game.me(), "currencies", "1")["amount"], 700);
  EXPECT_EQ(game.text(about + "head/body/name"), "Paper Boats and");
  EXPECT_EQ(game.text(about + "description/text"), "No Club Description");
  look("club_new");

  // The founder is in the club's room, and who knows the passcode comes there too.
  const std::string passcode = game.text(about + "door/passcode/text");
  Neighbour pip(game, "Pip");
  Value club = pip.send("AllianceSearch", {{"query", passcode}})["results"].at(0);
  EXPECT_EQ(pip.send("AllianceJoin", {{"allianceId", *club["id"].toText()},
                                      {"passcode", club["passcode"]}})["code"],
            1);
  game.await([] { return SocketManager::ChatRooms().size() == 2; });
  game.touch(about + "door/passcode/reset");
  confirm();
  game.await([&] { return game.text(about + "door/passcode/text") != passcode; });
}

TEST_F(Clubs, FromThePanelToAClubThatTalksAndBack) {
  arrive();
  // Until then the panel only asks for tiles to be drawn.
  game.give("stats", "club_tiles_converted", {{"c", 7}});
  game.touch("sharedMainNavigator/buttonClub");
  game.touch("StateNoClub/join");
  game.touch("modalAllianceSearch/body/create");
  type("modalAllianceCreate/body/name/input", "Paper Boats");
  game.touch("modalAllianceCreate/buttons/create");
  game.await(about + "head");
  game.touch("modalAllianceInfo/close");
  game.await("StateClub");
  look("club_panel");

  const int puzzle = EventSync::Current(EventSync::Puzzle)->subType(),
            event = EventSync::Current(EventSync::Puzzle)->id();
  // Pieces are numbered from 0, row by row through three columns, so 4 is b2 and 0 is a1. Two
  // copies leave one to give away and a single copy leaves none, hence b2 becomes a link in Pip's
  // message and a1 does not.
  game.give("collection_pieces", OstrandRowSet::toKey(puzzle, 4, event), {{"amount", 2}});
  game.give("collection_pieces", OstrandRowSet::toKey(puzzle, 0, event), {{"amount", 1}});
  Neighbour pip(game, "Pip");
  const std::string club = Game::Me->alliance()->id();
  pip.send("AllianceJoin", {{"allianceId", club}, {"passcode", ""}});
  pip.connect();
  pip.say("club." + club, "I need b2 or a1");
  game.await("handle/marks/club");
  SharedChatClient::OpenToTab(SharedChatClient::ClubRoom);
  look("club_piece");
  EXPECT_THROW(link("a1|" + std::to_string(pip.id())), std::runtime_error) << "he has it once";
  game.tap(link("b2|" + std::to_string(pip.id())));
  game.touch("chickletGiftQuickPick(Clone)/send");
  confirm();
  EXPECT_EQ(message(), "Successfully gifted to Pip");

  game.touch("StateClub/sheet/members");
  game.await(about + "head");
  edit("head/body", "Tin Boats");
  EXPECT_EQ(game.text("sharedPanelClub/StateClub/sheet/name"), "Tin Boats");
  game.touch("StateInfo/leave");
  confirm();
  game.await("StateNoClub");
}

TEST_F(Clubs, AGuestJoinsByPasscodeIsPromotedAndGetsThePieceHeAsksFor) {
  arrive();
  game.give("stats", "club_tiles_converted", {{"c", 7}});
  Neighbour founder(game, "Ines");
  const std::string club = founder.found("Paper Boats", backend::Club::WithPasscode),
                    me = Game::Me->id();
  const auto puzzle = EventSync::Current(EventSync::Puzzle);
  const std::string piece = OstrandRowSet::toKey(puzzle->subType(), 4, puzzle->id());
  std::string passcode;
  // Two copies, so that the founder has one to spare. The passcode is read where the server keeps
  // it, since the player has not been told it.
  game.backend.change([&](backend::Rows& rows) {
    rows.row(backend::player(founder.id()), "collection_pieces", piece).set("amount", 2);
    passcode = rows.row({"alliance", std::stoll(club)}, "personal").text("passcode");
  });
  founder.connect();

  ModalAllianceSearch::Make();
  type("modalAllianceSearch/body/query/input", passcode);
  game.touch("query/search");
  game.run(0.5f);
  game.touch("chickletAllianceSearch(Clone)/StateNormal");
  game.await([&] { return founder.last("said")["send_type"] == "System"; });
  SharedChatClient::OpenToTab(SharedChatClient::ClubRoom);
  type("sheet/write/input", "I need b2");
  game.touch("write/send");
  game.touch("panel/close");
  game.touch("modalAllianceInfo/close");
  EXPECT_EQ(founder.last("said")["message"], "I need b2");

  // Sends the message alone and leaves the rank itself untouched. Its first use must therefore do
  // nothing, and the same words raise the toast once AllianceSetRank has gone through.
  auto tellOfRank = [&] {
    founder.tell(
        {{"c", "p2p"}, {"to", me}, {"cmd", "PROMOTE"}, {"rank", 2}, {"_n", ""}, {"_p", ""}});
  };
  tellOfRank();
  game.run(1);
  EXPECT_FALSE(Scene::Find("sharedToast")) << "saying so promotes nobody";
  founder.send("AllianceSetRank", {{"userid", me}, {"allianceRank", "2"}});
  tellOfRank();
  game.await("sharedToast");
  EXPECT_EQ(RichText::Parse(game.text("sharedToast")).text, "Ines promoted you to Scribe.");
  // The gift below raises a toast of the same name, so this one has to be gone before that path is
  // touched.
  game.await([] { return !Scene::Find("sharedToast"); });

  founder.send("GiftingSendAmount",
               {{"giftingType", "1"}, {"recipient", me}, {"amount", "1"}, {"rowKey", piece}});
  founder.tell({{"c", "p2p"}, {"to", me}, {"cmd", "GIFT"}});
  game.touch("sharedToast/container");
  game.touch("chickletMessage(Clone)/StateAttachmentReady/open");
  game.await("sharedPuzzleExchange");
  EXPECT_EQ(game.backend.row(game.me(), "collection_pieces", piece)["amount"], 1);
}

TEST_F(Clubs, AnEditKeepsTheOthersAndNoPlaceholderIsSaved) {
  found();
  edit("head/body", "Tin Boats");
  edit("description", "We float.");
  // A refused edit leaves the news empty. No Club News is then shown in its place, but the row
  // must hold an empty text and not that placeholder.
  edit("news", "shit");
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "profanities", message());
  game.touch(about + "door/rule/edit");
  game.touch("modalAllianceJoinRules/body/rules/closed");
  look("club_rules");
  game.touch("modalAllianceJoinRules/buttons/save");
  game.run(0.5f);
  // The rule was saved last, after the name and the description, so a save that sent old values
  // for the rest would show here.
  change([](backend::Club& club) {
    EXPECT_EQ(club.record()["name"], "Tin Boats");
    EXPECT_EQ(club.record()["description"], "We float.");
    EXPECT_EQ(club.record()["join_rules"], 2);
    EXPECT_EQ(club.personal()["description_private"], "");
  });
  EXPECT_EQ(game.text(about + "head/body/name"), "Tin Boats");
  EXPECT_EQ(game.text(about + "news/text"), "No Club News");
  const std::string invite = "modalPlayerCard/StateLoaded/foot/actions/invite";
  for (int rule : {backend::Club::Closed, backend::Club::Open}) {
    // Set in the client's own copy, which is enough to decide about the invitation on the card: it
    // is there for Open and missing for Closed.
    Game::Me->alliance()->getOrCreateDefaultRow()->set("join_rules", rule);
    ModalPlayerCard::Make("305", false);
    game.await("modalPlayerCard/StateLoaded/foot");
    EXPECT_EQ(bool(Scene::Find(invite)), rule == backend::Club::Open);
    game.touch("modalPlayerCard/close");
    game.await([] { return !Scene::Find("modalPlayerCard"); });
  }

  game.touch(about + "head/body/avatar");
  look("club_emblems");
  game.touch("modalAllianceAvatarSelect/body/emblems/chickletAllianceAvatar(Clone)");
  game.await([] { return Game::Me->alliance()->val("image") == "1"; });
}

TEST_F(Clubs, AnEditUndoesNothingThatAnotherOfficerHasChanged) {
  found();
  // The client still has the old description and rule when it saves the new name. Were it to send
  // its whole copy, it would undo both.
  change([](backend::Club& club) {
    club.record().set("description", "We float.");
    club.setJoinRule(backend::Club::Closed);
  });
  edit("head/body", "Tin Boats");
  change([](backend::Club& club) {
    EXPECT_EQ(club.record()["name"], "Tin Boats");
    EXPECT_EQ(club.record()["description"], "We float.");
    EXPECT_EQ(club.record()["join_rules"], 2);
    club.personal().set("description_private", "Tea at five");
  });
  game.touch(about + "door/rule/edit");
  game.touch("modalAllianceJoinRules/body/rules/open");
  game.touch("modalAllianceJoinRules/buttons/save");
  game.run(0.5f);
  change([](backend::Club& club) {
    EXPECT_EQ(club.record()["join_rules"], 0);
    EXPECT_EQ(club.personal()["description_private"], "Tea at five");
  });
}

TEST_F(Clubs, JoiningOpensTheClubAndGreetsIt) {
  arrive();
  game.backend.next("AllianceSearch", Trouble::Delay);
  ModalAllianceSearch::Make();
  look("club_search_loading");
  game.await("chickletAllianceSearch(Clone)");
  look("club_search");
  EXPECT_EQ(game.text("chickletAllianceSearch(Clone)/members"), "18/50 Members");
  type("modalAllianceSearch/body/query/input", "zzz");
  game.touch("query/search");
  game.await("found/nothing");
  look("club_search_empty");
  type("modalAllianceSearch/body/query/input", "owl");
  InputField::Focused()->press(InputField::Key::Enter);
  game.touch("chickletAllianceSearch(Clone)");
  game.await("modalAllianceCard/StateLoaded");
  EXPECT_EQ(game.text("modalAllianceCard/StateLoaded/content/head/title"), "Night Owls");
  look("club_card");
  game.touch("trophies/chickletAllianceCardTrophy(Clone)");
  EXPECT_EQ(message(), "Night Owls has won the weekly club event 4 times.");
  game.touch("places/third");
  EXPECT_EQ(message(), "Night Owls has finished 5 times in third place.");
  game.touch("modalAllianceCard/close");

  game.backend.next("AllianceJoin", Trouble::Refusal);
  game.touch("chickletAllianceSearch(Clone)/StateNormal");
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "Unable to join", message());
  game.touch("chickletAllianceSearch(Clone)/StateNormal");
  game.await(about + "head");
  EXPECT_FALSE(Scene::First<ModalAllianceSearch>());
  EXPECT_FALSE(game.node(about + "news/edit").shown());
  look("club_info");
  game.run(4);
  EXPECT_FALSE(SharedChatClient::Singleton()->visible()) << "over the club";
  EXPECT_FALSE(Game::Me->alliance()->hasUnseenNews()) << "they stand here";
  SharedChatClient::OpenToTab(SharedChatClient::ClubRoom);
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "has joined the club!",
                      game.text(game.await("ChickletChatMessage").name));
  game.touch("panel/close");

  // Another club than the player's own, so its figures stand beside his in two columns, which have
  // to differ. Its single victory also calls for 1 time, against the 4 times above.
  ModalAllianceCard::Make("1");
  game.await("stats/them");
  look("club_card_compared");
  const std::string score =
      "modalAllianceCard/StateLoaded/content/stats/lines/chickletPlayerCardStat(Clone)/";
  EXPECT_NE(game.text(score + "left"), game.text(score + "right"));
  game.touch("modalAllianceCard/StateLoaded/content/trophies/chickletAllianceCardTrophy(Clone)");
  EXPECT_EQ(message(), "Harbour Scribes has won the weekly club event 1 time.");
  game.touch("modalAllianceCard/close");
  ModalAllianceNewsUpdated::Make();
  EXPECT_EQ(game.text("modalAllianceNewsUpdated/body/author/title"), "From: Dusty Pages");
  EXPECT_PRED_FORMAT2(testing::IsSubstring,
                      Alliance::InMyLanguage(Game::Me->alliance()->descriptionPrivate()),
                      game.reads("modalAllianceNewsUpdated/body/news"));
  look("club_news");
  game.touch("modalAllianceNewsUpdated/buttons/okay");

  game.backend.next("AllianceLeave", Trouble::Refusal);
  game.touch("StateInfo/leave");
  confirm();
  EXPECT_EQ(message(), tryAgain);
  game.touch("StateInfo/leave");
  confirm();
  game.await([] { return !Scene::First<ModalAllianceInfo>(); });
  EXPECT_FALSE(Game::Me->alliance());
}

TEST_F(Clubs, OneIsJoinedAtATime) {
  arrive();
  ModalAllianceSearch::Make();
  Node& found = *game.await("chickletAllianceSearch(Clone)").parent();
  found.child(1)->name = "second";
  // The first join is still waiting for its answer when the second club is touched, and that touch
  // must not send another command.
  game.backend.next("AllianceJoin", Trouble::Delay);
  game.touch("chickletAllianceSearch(Clone)/StateNormal");
  game.touch("second/StateNormal");
  game.await(about + "head");
  EXPECT_EQ(game.backend.count("AllianceJoin"), 1);
}

TEST_F(Clubs, AFullRankIsToldAsTheReason) {
  found();
  Neighbour pip(game, "Pip");
  // Users 5000 to 5004 fill the five places of rank 3, and Pip waits at rank 2. His promotion is
  // therefore refused by their number, and he stays a Scribe.
  change([&](backend::Club& club) {
    club.admit(pip.id(), 2);
    for (int64_t user = 5000; user < 5005; ++user) club.admit(user, 3);
  });
  reopen("members");
  game.touch(rowOf("Pip") + "/buttons/promote");
  confirm();
  EXPECT_EQ(message(), "Your club already has 5 members with the rank Sealkeeper.");
  EXPECT_EQ(game.text("rowOfPip/who/rank"), "Scribe");
}

// Another officer has filled it since the list was opened.
TEST_F(Clubs, NobodyLosesHisOwnRankWithoutBeingAsked) {
  found();
  Neighbour pip(game, "Pip");
  // Rank 3 is held by the player and by 5000 to 5002, four in all, so the list opens with one
  // place left. User 5003 takes it afterwards without the client knowing, and the promotion must
  // then fail and not cost the player his own rank.
  change([&](backend::Club& club) {
    club.admit(pip.id(), 2);
    club.setRank(game.me(), 3);
    for (int64_t user = 5000; user < 5003; ++user) club.admit(user, 3);
  });
  reopen("members");
  const std::string row = rowOf("Pip");
  change([](backend::Club& club) { club.admit(5003, 3); });
  game.touch(row + "/buttons/promote");
  confirm();
  EXPECT_EQ(message(), "Your club already has 5 members with the rank Sealkeeper.");
  EXPECT_EQ(Game::Me->alliance()->rank(), 3);
}

TEST_F(Clubs, MembersArePromotedDemotedAndKicked) {
  found();
  Neighbour pip(game, "Pip"), kofi(game, "Kofi");
  change([&](backend::Club& club) {
    club.admit(pip.id());
    club.admit(kofi.id(), 3);
  });
  pip.connect();
  reopen("members");
  EXPECT_FALSE(game.node(rowOf(Game::Me->name()) + "/buttons/kick").shown());
  EXPECT_FALSE(game.node(rowOf("Pip") + "/buttons/demote").shown());

  game.touch("rowOfPip/buttons/promote");
  confirm();
  game.await([&] { return pip.last("p2p")["cmd"] == "PROMOTE"; });
  EXPECT_EQ(pip.last("p2p")["rank"], 2);
  EXPECT_EQ(game.text("rowOfPip/who/rank"), "Scribe");

  // A warning that was cancelled is forgotten.
  game.touch(rowOf("Kofi") + "/buttons/promote");
  // Promoting Kofi from 3 to 4 would mean giving up one's own place at the top, so the dialog has
  // to say so beforehand.
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "lose the rank of Postmaster",
                      game.text("modalConfirm/body/body"));
  game.touch("modalConfirm/buttons/cancel");
  // Down from 3 to 2 and up again to 3. Had the cancelled promotion left anything behind, Kofi
  // could have ended at 4 and the player below him.
  for (auto button : {"demote", "promote"}) {
    game.touch(std::string("rowOfKofi/buttons/") + button);
    confirm();
    game.run(0.5f);
  }
  EXPECT_EQ(game.text("rowOfKofi/who/rank"), "Sealkeeper");

  game.backend.next("AllianceKick", Trouble::Refusal);
  game.touch("rowOfPip/buttons/kick");
  confirm();
  EXPECT_EQ(message(), tryAgain);
  game.touch("rowOfPip/buttons/kick");
  confirm();
  game.await([&] { return !Scene::Find("rowOfPip") && !pip.last("roomDeparted").isNone(); });
  EXPECT_EQ(game.text("StateMembers/head/count"), "2/50 Members");

  game.touch("rowOfKofi/buttons/promote");
  confirm();
  game.await([] { return !Scene::First<ModalAllianceInfo>(); });
  EXPECT_EQ(Game::Me->alliance()->rank(), 3);

  // Now the other way round: the player learns of the kick without asking.
  reopen("history");
  look("club_history");
  EXPECT_PRED_FORMAT2(testing::IsSubstring,
                      "Kofi</link></color> was made a <color=#FFB3C1>Postmaster</color>",
                      game.text("chickletActivityLog(Clone)"));
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "founded the club.", game.reads("modalAllianceInfo"));
  // Kofi was promoted above the player and may now remove him. Nothing is touched or reopened
  // during the wait, so the screen has to close because the news arrived by itself.
  kofi.send("AllianceKick", {{"userid", std::to_string(game.me())}});
  game.await([] { return !Game::Me->alliance() && !Scene::First<ModalAllianceInfo>(); }, 2);
}

TEST_F(Clubs, WhoWasHereLastStandsFirstAndWhoHasPlayedIsMarked) {
  found();
  Neighbour pip(game, "Pip"), kofi(game, "Kofi");
  change([&](backend::Club& club) {
    for (Neighbour* member : {&pip, &kofi}) club.admit(member->id());
    // Who has played is told by comparing boards: Pip's last board is the club's current 2 and
    // Kofi's is 1, so Pip alone of the two is marked.
    club.record().set("current_board", 2);
  });
  game.backend.change([&](backend::Rows& rows) {
    const backend::Owner club{"alliance", Game::Me->getInt("alliance")};
    // Pip was here one hour ago and Kofi two, so Pip stands before him and after the player, who
    // is here now.
    for (auto [member, hoursAway, board] : {std::tuple{&pip, 1, 2}, {&kofi, 2, 1}}) {
      rows.row(backend::player(member->id()), "users")
          .set("last_request", backend::World::Now() - hoursAway * 3600);
      rows.row(club, "event_stats", std::to_string(member->id())).set("last_board", board);
    }
  });
  reopen("members");
  std::string list;
  for (Node* row : game.node(members).children())
    if (row->count())
      list += row->find("who/name")->need<Text>().text() +
              (row->find("dot")->below<Image>()->colour() == Colour{0, 1, 0, 1} ? " is here" : "") +
              (row->find("played")->shown() ? " has played, " : ", ");
  EXPECT_EQ(list, Game::Me->name() + " is here, Pip has played, Kofi, ");
}

TEST_F(Clubs, ARankDecidesWhatOneMayEditAndWhomOneMayRemove) {
  found();
  EXPECT_FALSE(Scene::Find(about + "door/passcode")) << "the door is open";
  game.touch("StateInfo/leave");
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "It ends with you",
                      game.text("modalConfirm/body/body"));
  game.touch("modalConfirm/buttons/cancel");
  Neighbour pip(game, "Pip"), kofi(game, "Kofi");
  change([&](backend::Club& club) {
    club.admit(pip.id(), 2);
    club.admit(kofi.id(), 3);
  });
  // Rank, parts one may edit, members one may remove. Pip has rank 2 and Kofi 3, and removal
  // reaches those below oneself: nobody at 2, Pip at 3, both at 4. Promotion goes one step, thus
  // up to one's own rank at most, and so it names the same people.
  for (auto [rank, edits, removes] : {std::tuple{2, "", ""},
                                      {3, "description news ", "Pip "},
                                      {4, "head/body description news door/rule ", "Pip Kofi "}}) {
    change([&, rank = rank](backend::Club& club) { club.setRank(game.me(), rank); });
    std::string mayEdit, mayRemove, mayPromote;
    reopen("about");
    for (const char* part : {"head/body", "description", "news", "door/rule"})
      if (Scene::Find(about + part + "/edit")) mayEdit += std::string(part) + " ";
    reopen("members");
    for (std::string name : {"Pip", "Kofi"}) {
      if (game.node(rowOf(name) + "/buttons/kick").shown()) mayRemove += name + " ";
      if (game.node(rowOf(name) + "/buttons/promote").shown()) mayPromote += name + " ";
    }
    EXPECT_EQ(mayEdit, edits) << rank;
    EXPECT_EQ(mayRemove, removes) << rank;
    EXPECT_EQ(mayPromote, removes) << rank << ": as high as himself";
  }
}

TEST_F(Clubs, ARefusalShowsWhatAnotherOfficerHasDone) {
  found();
  Neighbour pip(game, "Pip"), kofi(game, "Kofi");
  change([&](backend::Club& club) {
    for (Neighbour* member : {&pip, &kofi}) club.admit(member->id());
  });
  reopen("members");
  // The list is already open, so it still shows Pip at the lowest rank and Kofi as a member, and
  // both of the following touches ask for something out of date.
  change([&](backend::Club& club) {
    club.setRank(pip.id(), 2);
    club.dismiss(kofi.id());
  });
  game.touch(rowOf("Pip") + "/buttons/promote");
  confirm();
  EXPECT_EQ(message(), tryAgain);
  // He was a Scribe before the request came. The refusal has to bring his true rank to the row,
  // and in the same way it has to take Kofi's row away.
  EXPECT_EQ(game.text("rowOfPip/who/rank"), "Scribe");
  game.touch(rowOf("Kofi") + "/buttons/kick");
  confirm();
  EXPECT_EQ(message(), tryAgain);
  EXPECT_FALSE(Scene::Find("rowOfKofi"));
}

TEST_F(Clubs, AFullClubWithTheLongestTextsIsListedAsItScrolls) {
  found("WWWWWWWWWWWWWWWW");
  const char* names[] = {"WWWWWWWWWWWWWWWWWWWWWWWWWWWWWWWW", "عبد الرحمن بن خالد", "李小龙爱拼字",
                         "<size=99>🦊 Fox"};
  change([&](backend::Club& club) {
    // These 49 users and the founder make the 50 that a club can hold. The ranks run through 1, 2
    // and 3 and are put in directly, not by promotion.
    for (int64_t user = 5000; user < 5049; ++user) club.admit(user, 1 + user % 3);
    club.record().set("description", std::string(120, 'W'));
    club.personal().set("description_private",
                        "مرحبا بكم في النادي 🎉\n欢迎 " + std::string(200, '\n') + "end");
    // 5003 % 4 is 3, so the one named in this entry bears the name with the size tag. The new club
    // name looks like a link and like a placeholder of the entry itself, and both have to come out
    // as plain letters.
    club.log(backend::Club::Entry::Renamed, {{"by", 5003}, {"name", "<link=1>%by%{5000}"}});
  });
  game.backend.change([&](backend::Rows& rows) {
    for (int64_t user = 5000; user < 5049; ++user) {
      rows.row(backend::player(user), "users").set("name", names[user % 4]);
      // Steps of 150 seconds give these users different times, from now for 5000 to two hours ago
      // for 5048, since 48 * 150 = 7200.
      rows.row(backend::player(user), "users")
          .set("last_request", backend::World::Now() - (user - 5000) * 150);
    }
  });
  ModalPlayerCard::Make(Game::Me->id(), false);
  const Text& onItsButton =
      *game.await("modalPlayerCard/StateLoaded/head/club/content/label").get<Text>();
  EXPECT_LE(onItsButton.layout().size().x, onItsButton.node().width() + 1);
  look("club_onTheCard");
  reopen("about");
  look("club_longest");
  game.touch("modalAllianceInfo/tabs/history");
  EXPECT_PRED_FORMAT2(testing::IsSubstring,
                      "<size=99>🦊 Fox named the club \"<link=1>%by%{5000}\".",
                      RichText::Parse(game.text("chickletActivityLog(Clone)")).text);
  game.touch("modalAllianceInfo/tabs/members");
  look("club_members");
  // Rows are made as the list is scrolled, so there are fewer than 50 at first, and the rest
  // appear after the jump.
  EXPECT_LT(game.node(members).count(), 50u);
  game.node("StateMembers/list").need<Scroll>().setNormalised({0, 0});
  game.await([&] { return game.node(members).count() == 50; });
}

TEST_F(Clubs, ArrivingLetsTheServerApplyTheRulesOfTheRanks) {
  settleIn();
  Neighbour boss(game, "Boss"), sleeper(game, "Sleeper");
  const std::string club = boss.found("Dormice");
  sleeper.send("AllianceJoin", {{"allianceId", club}, {"passcode", ""}});
  ServerBase::AllianceJoin(std::stoi(club), "");
  game.run(1);
  // 366 days in seconds. Boss and Sleeper stay away that long, while the player comes back and
  // thereby sets the rules going.
  game.start(366 * 86400);
  game.backend.commands.clear();
  game.enter();
  // The outcome of the three commands together: the long absent Sleeper loses his place, Boss
  // falls to 3, and the top rank passes to the player. Waiting for that last step makes sure the
  // others can be checked.
  game.await([] { return Game::Me->alliance()->rank() == 4; });
  for (auto command : {"AllianceKickAuto", "AllianceIdleDemote", "AllianceFillMinRanks"})
    EXPECT_EQ(game.backend.count(command), 1) << command;
  EXPECT_EQ(game.backend.row(sleeper.id(), "users")["alliance"], 0);
  EXPECT_EQ(Game::Me->alliance()->getRowSet("members").get(boss.id())->getInt("rank"), 3);
}

TEST_F(Clubs, APictureOfTheGalleryIsShrunkAndUploaded) {
  found();
  const Files::Path file = Files::Data() / "wide.png";
  Files::Write(file,
               Texture::Pixels(1000, 400, std::vector<uint8_t>(1000 * 400 * 4, 200))->toPng());
  auto shrunk = Texture::Decode(PicturePicker::Shrunk(file));
  EXPECT_EQ(std::pair(shrunk->width(), shrunk->height()), std::pair(500, 200));
  std::vector<uint8_t> leaves(2000 * 200 * 4);  // of a whole forest: hardly anything to pack
  // Random bytes can hardly be compressed, so a picture of 2000 * 200 * 4 = 1600000 bytes stays
  // large as a PNG. The result must still keep to 256 << 10 = 262144 bytes.
  for (uint8_t& shade : leaves) shade = uint8_t(Random::App().whole(0, 256));
  Files::Write(Files::Data() / "panorama.png", Texture::Pixels(2000, 200, leaves)->toPng());
  EXPECT_LE(PicturePicker::Shrunk(Files::Data() / "panorama.png").size(), 256u << 10);

  game.touch(about + "head/body/avatar");
  game.node("modalAllianceAvatarSelect/body/gallery").show();  // as on a phone
  game.touch("modalAllianceAvatarSelect/body/gallery");
  game.answer("Allow");
  game.answer("Take this one");
  const Image& emblem = *game.node(about + "head/body/avatar").below<Image>();
  // The comma runs Texture::Finish() at each check before the sprite is looked at, so a picture
  // still being decoded can arrive. The emblem has changed once its name no longer begins with
  // icons/.
  game.await([&] { return Texture::Finish(), !emblem.sprite()->name.starts_with("icons/"); });
  look("club_uploaded");
}

TEST_F(Clubs, TheScreensBearAPlayerWithoutAPlanAndAServerInTrouble) {
  found();
  for (auto guest : {"380", "381", "382"})
    ServerBase::AllianceInvite(*Game::Me->authority().get<User>(guest));
  // WANDER_CLUBS sets the number of rounds, for instance for a longer run; without it there are 4.
  // A value that does not start with a number makes stoi throw.
  const char* rounds = getenv("WANDER_CLUBS");
  Wanderer wanderer(game, 7, true);
  // A walk may end without a club or away from the lobby. In the lobby the next round opens the
  // club's screen or, without a club, the search; elsewhere the wanderer goes on from where he is.
  // The loop stops at the first failure, so that the state which caused it is not walked away
  // from.
  for (int round = 0; round < (rounds ? std::stoi(rounds) : 4) && !HasFailure(); ++round) {
    if (arrived() && Game::Me->alliance())
      ModalAllianceInfo::Make();
    else if (arrived())
      ModalAllianceSearch::Make();
    wanderer.walk(15);
  }
}
