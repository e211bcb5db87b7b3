// The game in real browsers, touched like phones, against the real server. PHONE=firefox ./test -R
// Phones walks in another one; see support/Browser.h.
#include <gtest/gtest.h>

#include <algorithm>

#include "base/Files.h"
#include "support/Client.h"
#include "support/Phone.h"
#include "support/Program.h"

namespace {
int tilesOn(const Map& match) {
  const std::string_view board = match["board"].text();
  return int(std::ranges::count_if(board, [](char cell) { return cell != '.'; }));
}

class Phones : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    const std::string game = Files::App();
    for (const std::string& command :
         {"tools/install " + Browser::Packages(), std::string("platform/web/build --walk")})
      if (std::system(("cd '" + game + "' && " + command + " >&2").c_str()))
        throw std::runtime_error("Failed: " + command);
  }

  Phones()
      : server("backend",
               {"--data", folder.path / "server", "--page", Files::App() / "build/walk"}) {
    server.awaitReady();
    address = server.ready.substr(server.ready.find(' ') + 1);
  }

  // Taps whatever leads on, reads what is said, and lays what the tutor asks for.
  static void goOn(Phone& phone);
  static void goOnUntil(Phone& phone, const std::string& what, const std::function<bool()>& done) {
    phone.await(what, [&] {
      if (done()) return true;
      goOn(phone);
      return false;
    });
  }
  static void goOnUntil(Phone& phone, const std::string& path) {
    goOnUntil(phone, path, [&] { return phone.placeOf(path).has_value(); });
  }

  // What the page says below the name of the game.
  static std::string newsOn(Phone& phone) {
    return std::string(phone.run("return news.textContent").text());
  }

  // As when the player turns to another page of his browser, or comes back.
  static void showPage(Phone& phone, bool shown) {
    phone.run("Object.defineProperty(document, 'hidden', { configurable: true, value: " +
              std::string(shown ? "false" : "true") +
              " }); document.dispatchEvent(new Event('visibilitychange'))");
  }

  DataFolder folder;
  Program server;
  std::string address;
};

void Phones::goOn(Phone& phone) {
  for (const char* button :
       {"accept", "guest", "modalMessage/buttons/okay", "modalFreebie/buttons",
        "modalItemsReceived/StateDone/claim", "modalSaleMainQueue/close", "modalInspiration/close"})
    if (auto place = phone.placeOf(button)) return phone.tap(*place);
  if (auto save = phone.placeOf("modalSetField/buttons/save")) {
    phone.type("Mira Moon");
    return phone.tap(*save);
  }
  if (phone.placeOf("DialogTapBlocker")) return phone.tap({206, 420});
  if (auto arrow = phone.place("_webArrow()")) return phone.tap(*arrow);
  if (phone.match()["isMine"].toBool().value_or(false) && phone.placeOf("submitArea/submit")) {
    phone.lay(phone.ask("_webSpell(web.text('MOON'), 2, 4)"));
    if (auto submit = phone.placeOf("submitArea/submit")) phone.tap(*submit);
  }
}

TEST_F(Phones, ANewPlayerLaysHisFirstWord) {
  Phone phone(folder.path / "phone");
  // A phone knows the server by another name than the server itself.
  const std::string here = "http://localhost" + address.substr(address.rfind(':'));
  phone.open(here);
  phone.run(
      "navigator.wakeLock.request = async () => (window.isLit = true, { release: () => 0 });"
      "const wake = AudioContext.prototype.resume;"
      "AudioContext.prototype.resume = function () "
      "{ window.isLoud = true; return wake.call(this) }");
  showPage(phone, true);  // the game may have asked for the light before, and now does so again
  phone.await("the terms", [&] {
    if (auto guest = phone.placeOf("guest")) phone.tap(*guest);
    return phone.placeOf("body/links").has_value();
  });
  phone.run("window.open = page => window.opened = page");
  phone.tap(*phone.placeOf("body/links") - Vector{0, 19});  // the upper one
  phone.await("their page",
              [&] { return phone.run("return window.opened || ''").text().starts_with(here); });
  goOnUntil(phone, "MAGIC and MOON on the board", [&] { return tilesOn(phone.match()) >= 8; });
  EXPECT_EQ(phone.run("return window.isLoud"), true);  // no phone plays before a touch
  phone.await("a tune, where there is sound", [&] {
    return phone.run(
               "return sounds.device().state != 'running' || "
               "Object.values(sounds.voices).some(voice => voice.isTune)") == true;
  });
  EXPECT_EQ(phone.run("return window.isLit"), true);  // or the phone would switch itself off
  phone.run("new BroadcastChannel('pellorin').postMessage('')");  // as a second tab does
  phone.await("the word that the game goes on there",
              [&] { return newsOn(phone).starts_with("Pellorin goes on in another tab"); });
}

TEST_F(Phones, APlayerWhomTheBrowserCannotKeepIsToldOnce) {
  Phone phone(folder.path / "phone");
  phone.open(address);
  phone.run(
      "window.told = 0; window.alert = () => ++window.told;"
      "IDBObjectStore.prototype.put = () => { throw new DOMException('', 'QuotaExceededError') }");
  phone.await("the word", [&] { return phone.run("return window.told") == 1; });
  phone.touch("guest");
  phone.touch("accept");
  EXPECT_EQ(phone.run("return window.told"), 1);
}

TEST_F(Phones, WhoeverWaitsForTheWordsIsToldWhenTheLineBreaks) {
  Phone phone(folder.path / "phone");
  phone.open(address + "#practised");
  phone.run(
      "const get = window.fetch; window.fetch = (file, form) => "
      "file == Module.files['words.pack'] && !window.isBack ? "
      "Promise.resolve(new Response('Bad gateway', { status: 502 })) : get(file, form)");
  goOnUntil(phone, "sharedMainNavigator/buttonClub");
  phone.touch("sharedMainNavigator/buttonClub");
  phone.await("the news", [&] { return newsOn(phone).starts_with("No connection"); });
  phone.run("window.isBack = true");
  phone.await("the words", [&] { return newsOn(phone).empty(); });
}

TEST_F(Phones, NothingLiesUnderTheNotchAndAMessageHasLines) {
  Phone phone(folder.path / "phone");
  phone.open(address + "#practised");
  const std::string settings = "sharedMetaTopBar/buttonSettings";
  std::optional<Vector> before;
  goOnUntil(phone, settings, [&] { return (before = phone.placeOf(settings)).has_value(); });
  phone.run(  // what the browser refuses ends a frame, and never the game
      "const get = window.getComputedStyle; window.getComputedStyle = () => "
      "{ window.getComputedStyle = get; throw new TypeError('refused') }");
  phone.run("notch.style.paddingTop = '50px'");  // as when the phone is turned round
  phone.await("room for the notch", [&] {
    const auto place = phone.placeOf(settings);
    return place && place->y > before->y + 40;
  });
  const std::string support = "modalSettings/body/doors/support";
  const std::string message = "modalSupport/body/message/input";
  phone.touch(settings);
  phone.touch(support);
  phone.touch(message);
  for (const std::string& below : {support, settings}) {  // one dialog after the other
    phone.run("history.back()");
    phone.await(below, [&] { return phone.placeOf(below).has_value(); });
  }
  phone.touch(settings);
  phone.touch(support);
  phone.touch(message);
  phone.type("Hi\nyou");
  phone.await("both lines", [&] { return phone.run("return line.value") == "Hi\nyou"; });
}

TEST_F(Phones, TwoFriendsSeeTheSameMatchAlsoAfterAReload) {
  Phone ann(folder.path / "ann"), bob(folder.path / "bob");
  auto arrive = [&](Phone& phone) {
    phone.open(address + "#practised");
    goOnUntil(phone, "sharedMainNavigator/buttonFriends");
  };
  arrive(ann);
  arrive(bob);
  ann.touch("sharedMainNavigator/buttonFriends");
  ann.touch("sharedPanelFriends/doors/search");
  ann.touch("modalUserSearch/body/query/input");
  std::optional<Vector> caret;
  ann.await("the caret", [&] { return (caret = ann.place("_webCaret()")).has_value(); });
  ann.type("001");
  ann.tap(*caret);  // before the first letter
  ann.type("1");    // 1001 is the second player of this server
  ann.touch("modalUserSearch/body/query/search");
  ann.touch("chickletUserSearch(Clone)/StateNotFriends");
  ann.run("history.back()");  // the phone's own way out of a dialog
  ann.await("the list of friends",
            [&] { return !ann.placeOf("modalUserSearch/body/query/search"); });
  bob.touch("sharedMainNavigator/buttonFriends");
  bob.touch("chickletFriends(Clone)/StateAsked/accept");
  ann.touch("chickletFriends(Clone)/StateFriends/challenge");
  bob.run("navigator.vibrate = time => window.shaken = time");
  bob.touch("StateIncoming/accept");

  auto isMine = [](Phone& phone) { return phone.match()["isMine"].toBool().value_or(false); };
  auto agree = [&] {
    const Map hers = ann.match(), his = bob.match();
    return !hers.empty() && hers["board"] == his["board"] && hers["points"] == his["points"];
  };
  for (int words = 0, tiles = 0; words < 3; ++words) {
    ann.await("the next word on both phones", [&] {
      if (tilesOn(ann.match()) > tiles) return agree();
      for (Phone* phone : {&ann, &bob})
        if (isMine(*phone)) phone->layBestWord();
      return false;
    });
    tiles = tilesOn(ann.match());
    if (words == 0) {
      bob.await("his phone to shake", [&] { return bob.run("return window.shaken > 0") == true; });
      showPage(ann, false);
      bob.await("that she is away",
                [&] { return bob.match()["isRivalAway"].toBool().value_or(false); });
      ann.await("silence", [&] { return !(ann.run("return sounds.device().state") == "running"); });
      showPage(ann, true);
    }
    if (words != 1) continue;
    ann.open("about:blank");
    ann.open(address + "#practised");
    goOnUntil(ann, "the match", [&] { return tilesOn(ann.match()) >= tiles && agree(); });
  }
}
}  // namespace
