// The game in real browsers, touched like phones, against the real server. PHONE=firefox ./test -R
// Phones walks in another one; see support/Browser.h.
#include <gtest/gtest.h>

#include <algorithm>

#include "base/Files.h"
#include "base/Json.h"
#include "engine/draw/Texture.h"
#include "engine/scene/Template.h"
#include "support/Client.h"
#include "support/Phone.h"
#include "support/Program.h"
#include "support/Stage.h"

namespace {
// Counts the cells that aren't '.', the sign of an empty one. The tests use it as a measure of how
// far a match has come.
int tilesOn(const Map& match) {
  const std::string_view board = match["board"].text();
  return int(std::ranges::count_if(board, [](char cell) { return cell != '.'; }));
}

// Gives every test its own data folder and a server of its own, so that player numbers and matches
// start afresh. The browser and the page are prepared once for all of them.
class Phones : public testing::Test {
 protected:
  // The output goes to stderr, and a command that fails throws here, before a test could run
  // against an old build.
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
    // The address is what follows the first space of the line the server prints when ready. It
    // can't be read before the wait is over.
    server.awaitReady();
    address = server.ready.substr(server.ready.find(' ') + 1);
  }

  // Taps whatever leads on, reads what is said, and lays what the tutor asks for.
  static void goOn(Phone& phone);
  // Asks whether it is done before every step, so nothing more is tapped once the goal is reached.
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
    // A hidden line has no height and counts as no news, whatever text is left in it.
    return std::string(phone.run("return news.offsetHeight ? news.textContent : ''").text());
  }

  // For scripts: show(false) is as when the player turns to another page of his browser.
  static constexpr const char* Show =
      "const show = isShown => {"
      "  Object.defineProperty(document, 'hidden', { configurable: true, value: !isShown });"
      "  document.dispatchEvent(new Event('visibilitychange'))"
      "};";
  // Puts a property of its own over the browser's document.hidden and sends the event that goes
  // with it, since a script can't really hide the page.
  static void showPage(Phone& phone, bool shown) {
    phone.run(Show + std::string(shown ? "show(true)" : "show(false)"));
  }

  // For scripts that need a touch at one moment with something else: land(), lift(), or cancel()
  // when it leads out of the page, which the phone takes for itself.
  static std::string fingerAt(Vector place) {
    // The place is written into the script as numbers, so it must be looked up just before. When
    // the finger lifts, the list of touches is empty, but the changed ones still name it, as in
    // real touch events.
    return "const finger = [{ identifier: 1, target: canvas, clientX: " + std::to_string(place.x) +
           ", clientY: " + std::to_string(place.y) +
           " }];"
           // Not every browser lets scripts make a Touch.
           "const tell = (what, touches) => canvas.dispatchEvent(Object.assign("
           "new Event(what, { bubbles: true }), "
           "{ touches: touches, targetTouches: touches, changedTouches: finger }));"
           "const land = () => tell('touchstart', finger), lift = () => tell('touchend', []);"
           "const cancel = () => tell('touchcancel', []);";
  }

  // For scripts: the server is busy with something else until the page has `window.isBack`.
  static inline const std::string KeepWordsAway =
      "const get = window.fetch; window.fetch = (file, form) => "
      "file == Module.files['words.pack'] && !window.isBack ? "
      "Promise.resolve(new Response('Bad gateway', { status: 502 })) : get(file, form);";

  // Stands before the server, which is started with a path in it. Members are destroyed in reverse
  // order, so the server goes before its folder does.
  DataFolder folder;
  Program server;
  std::string address;
};

// Does at most one thing and returns, because every tap can change what is on the screen. The
// order matters: dialogs come first, then the tutor, and a word of one's own last. If nothing fits
// it does nothing, and the caller asks again later.
void Phones::goOn(Phone& phone) {
  for (const char* button :
       {"accept", "guest", "modalMessage/buttons/okay", "modalFreebie/buttons",
        "modalItemsReceived/StateDone/claim", "modalSaleMainQueue/close", "modalInspiration/close"})
    if (auto place = phone.placeOf(button)) return phone.tap(*place);
  // Typed before the tap, so that there is a name to save.
  if (auto save = phone.placeOf("modalSetField/buttons/save")) {
    phone.type("Mira Moon");
    return phone.tap(*save);
  }
  if (phone.placeOf("DialogTapBlocker")) return phone.tap({206, 420});
  if (auto arrow = phone.place("_webArrow()")) return phone.tap(*arrow);
  // The player must be at turn and the button there, or the tiles would be laid at a moment when
  // they can't be sent.
  if (phone.match()["isMine"].toBool().value_or(false) && phone.placeOf("submitArea/submit")) {
    phone.lay(phone.ask("_webSpell(web.text('MOON'), 2, 4)"));
    // Looked up again, as the tiles have been laid since the check above. If it is gone, the next
    // call goes on from there.
    if (auto submit = phone.placeOf("submitArea/submit")) phone.tap(*submit);
  }
}

// What takes too long or happens too seldom to wait for it in a real browser.
TEST(Page, KeepsItsWordWhenLinesDieAndPhonesSleep) {
  // This runs outside the browser, in Node.js, and passes if the script exits with 0.
  const std::string command = "tools/install nodejs && node tests/program/PageTest.js";
  EXPECT_EQ(std::system(("cd '" + Files::App().string() + "' && " + command).c_str()), 0);
}

TEST_F(Phones, ANewPlayerLaysHisFirstWord) {
  Phone phone(folder.path / "phone");
  // A phone knows the server by another name than the server itself.
  const std::string here = "http://localhost" + address.substr(address.rfind(':'));
  // The words are held back until the test lets them through. The lock on the screen is replaced
  // by one that leaves isLit behind. Waking the sound still works as usual, but leaves isLoud
  // behind.
  phone.open(
      here,
      KeepWordsAway +
          "navigator.wakeLock.request = async () => (window.isLit = true, { release: () => 0 });"
          "const wake = AudioContext.prototype.resume;"
          "AudioContext.prototype.resume = function () "
          "{ window.isLoud = true; return wake.call(this) }");
  // The tap is repeated until the links are there, since an early one may come to nothing.
  phone.await("the terms", [&] {
    if (auto guest = phone.placeOf("guest")) phone.tap(*guest);
    return phone.placeOf("body/links").has_value();
  });
  // Remembers the page in place of opening it, so that the game stays in front.
  phone.run("window.open = page => window.opened = page");
  phone.tap(*phone.placeOf("body/links") - Vector{0, 19});  // the upper one
  phone.await("their page",
              [&] { return phone.run("return window.opened || ''").text().starts_with(here); });
  // What he meets first comes first, then the words.
  const std::string isInOrder = "/bg_night.*bg_lobby.*bg_match.*words.pack.*card_back/";
  // The test turns the list of names into one text with commas, in the order they were entered,
  // and the pattern asks for these names in that order.
  EXPECT_EQ(phone.run("return " + isInOrder + ".test(Object.keys(Module.files))"), true);
  goOnUntil(phone, "his first match, which waits for the words",
            [&] { return !newsOn(phone).empty(); });
  // From now on the words pass through, and the match that waited for them can go on.
  phone.run("window.isBack = true");
  // The two words cross in one letter: five and four tiles less the shared one make eight.
  goOnUntil(phone, "MAGIC and MOON on the board", [&] { return tilesOn(phone.match()) >= 8; });
  EXPECT_EQ(phone.run("return window.isLoud"), true);  // no phone plays before a touch
  phone.await("a tune, where there is sound", [&] {
    return phone.run(
               "return sounds.device().state != 'running' || "
               "Object.values(sounds.voices).some(voice => voice.isTune)") == true;
  });
  EXPECT_EQ(phone.run("return window.isLit"), true);  // or the phone would switch itself off
  // Phones end pages that take too much.
  EXPECT_LT(phone.ask("_webMegabytes()").toInt().value_or(1000), 80);
  // The browser lets go of its own pictures once the graphics card has them.
  EXPECT_LT(phone.run("return Object.keys(pictures).length").toInt().value_or(1000), 20);
  // Reads the manifest as the browser would and joins its values with commas. The last one is the
  // width of the page, which has to equal that of the picture taken, so that one unit of the page
  // is one pixel.
  const std::string icon =
      "return (async () => {"
      "  const app = await (await fetch(document.querySelector('link[rel=manifest]').href)).json();"
      "  const icon = new Image(); icon.src = app.icons[0].src; await icon.decode();"
      "  return [app.name, app.display, app.orientation, icon.width, innerWidth].join()"
      "})()";
  // On the phone's home screen.
  EXPECT_EQ(phone.run(icon).text(), "Pellorin,fullscreen,portrait,1024," +
                                        std::to_string(phone.picture("page.png")->width()));
  phone.run("new BroadcastChannel('pellorin').postMessage('')");  // as a second tab does
  phone.await("the word that the game goes on there",
              [&] { return newsOn(phone).starts_with("Pellorin goes on in another tab"); });
  // A tap brings the game back to this tab. The match must still have its eight tiles, so it was
  // not begun anew.
  phone.tap({206, 420});
  goOnUntil(phone, "the same match in this tab", [&] { return tilesOn(phone.match()) >= 8; });
}

TEST_F(Phones, APlayerWhomTheBrowserCannotKeepIsToldOnce) {
  Phone phone(folder.path / "phone");
  // Adding the same path a second time breaks the store's rule of unique keys, and the unhandled
  // error takes the first write with it. So every attempt to save fails, however often the game
  // tries.
  phone.open(address,
             "window.told = 0; window.alert = () => ++window.told;"
             "window.put = IDBObjectStore.prototype.put;"
             // Aborts the whole transaction, as a browser does that has no room left.
             "IDBObjectStore.prototype.put = function (bytes, path) "
             "{ window.put.call(this, bytes, path); return this.add(bytes, path) }");
  phone.await("the word", [&] { return phone.run("return window.told") == 1; });
  phone.touch("guest");
  phone.touch("accept");
  // Touching on leads to further attempts, but the count of alerts stays at one.
  EXPECT_EQ(phone.run("return window.told"), 1);
  // The browser can store again. The count of files must then rise above zero without a reload,
  // which shows that the game hadn't given up saving.
  phone.run("IDBObjectStore.prototype.put = window.put");
  phone.await("room for him after all", [&] {
    return phone.run(
               "return new Promise(done => indexedDB.open('pellorin').onsuccess = event => {"
               "  const files = event.target.result.transaction('files').objectStore('files');"
               "  files.count().onsuccess = event => done(event.target.result > 0)"
               "})") == true;
  });
}

// Of each part of a picture.
using Colours = std::vector<uint8_t>;
// Brings a picture down to 26 by 56 parts, so that two renderers are compared by areas and not by
// single pixels.
Colours coloursOf(const Texture& picture) { return picture.resized(26, 56)->pixels(); }

// The browser reads the pictures, and draws what the game's own font lacks.
TEST_F(Phones, APageLooksLikeTheApp) {
  // The image of 9999 covers whatever the game shows, so that only this view is compared. The
  // texts cover accents, Japanese, Hebrew, which runs from right to left, and emoji.
  const std::string view = R"({
    "components": [{"type": "Canvas", "order": 2000}],
    "children": [
     {"rect": {"size": [9999, 9999]}, "components": [{"type": "Image", "colour": "lagoon"}]},
     {"use": "parts/icon", "rect": {"at": [0, 600]}, "bind": {"sprite": "rays", "size": 900}},
     {"use": "parts/icon", "rect": {"at": [0, 600]}, "bind": {"sprite": "logo", "size": 500}},
     {"use": "parts/text", "rect": {"at": [0, 50]}, "bind": {"text": "Égalité", "style": "result"}},
     {"use": "parts/text", "rect": {"at": [0, -200]}, "bind": {"text": "日本語", "style": "result"}},
     {"use": "parts/text", "rect": {"at": [0, -450]}, "bind": {"text": "שלום", "style": "result"}},
     {"use": "parts/text", "rect": {"at": [0, -700]}, "bind": {"text": "😀🦊🍎❤", "style": "result"}}
    ]})";
  Phone phone(folder.path / "phone");
  Stage stage;
  // Taken before the page opens, just for its size. The stage must have the same one, or the two
  // layouts would differ.
  const auto window = phone.picture("window.png");
  stage.screen(window->width(), window->height());
  stage.canvas();
  Template::FromJson(*Json::Read(view), "shown")->make();
  stage.run(1);
  // The app's own drawing is the measure, and the page is compared with it below.
  const Colours wanted = coloursOf(*stage.picture("app.png"));
  // The first request for each picture gives null, so all of them depend on a second attempt. The
  // wrapper knows pictures by their premultiplyAlpha option and lets other files pass. When the
  // rest is about to be fetched, it notes the first .png of the opening set that hasn't arrived.
  phone.open(address,
             "const get = Module.fetchBeside, goOn = Module.fetchRest, isHere = {};"
             "Module.fetchBeside = async (file, form) => {"
             "  if (!form || !form.premultiplyAlpha) return get(file, form);"
             "  if (!(file in isHere)) return isHere[file] = false, null;"  // each fails at first
             "  const picture = await get(file, form); isHere[file] = true; return picture"
             "};"
             "Module.fetchRest = () => {"
             "  const first = Object.keys(Module.sizes).filter(name => name.endsWith('.png'));"
             "  window.lacks = first.find(name => !isHere[Module.files[name][0]]); goOn()"
             "}");
  phone.await("the welcome screen", [&] { return phone.placeOf("guest").has_value(); });
  EXPECT_EQ(phone.run("return window.lacks || ''").text(), "") << "which the player sees appear";
  // Writing the view as JSON once more turns it into a quoted text, which the script can hold
  // whatever quotes and line breaks are in it.
  phone.run("_webShow(web.text(" + Json::Write(view) + "))");
  // Takes a new picture each time until no value is off by 32 or more of 255. Smoothing and fonts
  // may differ by a little, and the pictures may still be on their way.
  phone.await("the same picture", [&] {
    const Colours seen = coloursOf(*phone.picture("page.png"));
    return std::ranges::equal(seen, wanted, [](int a, int b) { return std::abs(a - b) < 32; });
  });
}

TEST_F(Phones, WhoeverWaitsForTheWordsIsToldWhenTheLineBreaks) {
  Phone phone(folder.path / "phone");
  // Two lines are cut here: the words get an error as their answer, and the game's requests go to
  // a wrong address until window.answers is set.
  phone.open(address + "#practised",
             KeepWordsAway +
                 "const ask = XMLHttpRequest.prototype.open;"
                 "XMLHttpRequest.prototype.open = function (kind, address) {"
                 "  ask.call(this, kind, window.answers ? address : 'nowhere')"
                 "}");
  goOnUntil(phone, "modalConnectionError/buttons/retry");
  // Only the requests are mended. The words stay away, so the next steps meet a game that has a
  // server but no words.
  phone.run("window.answers = true");
  phone.touch("modalConnectionError/buttons/retry");
  goOnUntil(phone, "sharedMainNavigator/buttonClub");
  phone.touch("sharedMainNavigator/buttonClub");
  phone.await("the news", [&] { return newsOn(phone).starts_with("No connection"); });
  EXPECT_EQ(phone.run("return bar.offsetHeight > 0"), true);
  // This tap falls into the time of waiting. It must not be kept and carried out later, which is
  // checked below.
  phone.tap(*phone.placeOf("sharedMetaTopBar/buttonSettings"));
  phone.run("window.isBack = true");
  phone.await("the words", [&] { return newsOn(phone).empty(); });
  // A full second gives a tap that was kept the time to open its dialog. Without it the check
  // could pass too early.
  phone.run("return new Promise(done => setTimeout(done, 1000))");
  EXPECT_FALSE(phone.placeOf("modalSettings/body/doors/support")) << "from the time of waiting";
  // The abort function throws after it has told the page, and the exception would otherwise end
  // the script with an error.
  phone.run("try { abort('') } catch (problem) {}");
  EXPECT_TRUE(newsOn(phone).starts_with("Pellorin has stopped"));
}

TEST_F(Phones, NothingLiesUnderTheNotchOrTheKeyboardAndAMessageHasLines) {
  Phone phone(folder.path / "phone");
  phone.open(address + "#practised");
  const std::string settings = "sharedMetaTopBar/buttonSettings";
  std::optional<Vector> above, below;
  // Looks up both places afresh and reports whether they are there. It serves as the goal of the
  // walk and, further down, to see how far they have moved.
  auto seeSides = [&] {
    above = phone.placeOf(settings);
    below = phone.placeOf("sharedMainNavigator/buttonPlay");
    return above && below;
  };
  goOnUntil(phone, "the main screen", seeSides);
  const float highest = above->y, lowest = below->y;
  // The finger rests for nine frames before the phone takes it away. The thirty frames after that
  // leave time for a dialog to open if the touch was taken for a press.
  phone.run(fingerAt(*above) +
            "const frame = () => new Promise(requestAnimationFrame);"
            "return (async () => {"
            "  land(); for (let i = 0; i < 9; ++i) await frame();"
            "  cancel(); for (let i = 0; i < 30; ++i) await frame();"
            "})()");
  EXPECT_TRUE(phone.placeOf(settings)) << "Its button was taken for pressed";
  // Puts a clock in place of the browser's that goes on by 8.33 milliseconds each time it is read,
  // and counts the readings as pictures. A cleared canvas marks a picture as drawn. At 60 a second
  // about 10 of the 20 would be drawn, so more than 12 means that the game draws too often.
  const std::string runsWarm =  // on a phone that could show 120 pictures a second
      "return (async () => {"
      "  const gl = GL.currentContext.GLctx, clear = gl.clear, drawn = new Set();"
      "  let now = document.timeline.currentTime, pictures = 0;"
      "  const time = { get currentTime() { ++pictures; return now += 1000 / 120; } };"
      "  Object.defineProperty(document, 'timeline', { configurable: true, value: time });"
      "  gl.clear = kinds => { drawn.add(pictures); clear.call(gl, kinds) };"
      "  while (pictures < 20) await new Promise(requestAnimationFrame);"
      "  delete document.timeline; delete gl.clear;"
      "  return drawn.size > 12"
      "})()";
  EXPECT_EQ(phone.run(runsWarm), false);
  phone.run(  // what the browser refuses ends a frame, and never the game
      "const get = window.getComputedStyle; window.getComputedStyle = () => "
      "{ window.getComputedStyle = get; throw new TypeError('refused') }");
  phone.run("notch.style.padding = '50px 0 30px'");  // as when the phone is turned round
  // On a page y grows downwards: the upper button has to come down by more than 40 and the lower
  // one go up by more than 20, a little less than the padding of 50 and 30.
  phone.await("room for the notch and the bar below",
              [&] { return seeSides() && above->y > highest + 40 && below->y < lowest - 20; });
  const std::string support = "modalSettings/body/doors/support";
  const std::string message = "modalSupport/body/message/input";
  phone.touch(settings);
  phone.touch(support);
  phone.touch(message);
  // Each step back closes the topmost dialog, which brings the button under it into reach again:
  // first the door to support, then the settings button of the main screen.
  for (const std::string& below : {support, settings}) {  // one dialog after the other
    phone.run("history.back()");
    phone.await(below, [&] { return phone.placeOf(below).has_value(); });
  }
  phone.touch(settings);
  phone.touch(support);
  phone.touch(message);
  // The line break has to arrive in the text and not send the message.
  phone.type("Hi\nyou");
  phone.await("both lines", [&] { return phone.run("return line.value") == "Hi\nyou"; });

  auto moved = [&] {
    return phone.run("return canvas.getBoundingClientRect().top").toFloat().value_or(0);
  };
  // A keyboard takes the lower part of what is visible. A height of 450 tells the page so without
  // a real one.
  phone.run(
      "Object.defineProperty(visualViewport, 'height', { configurable: true, get: () => 450 })");
  // The caret's place is measured on the canvas, which the page moves as a whole. Its top is zero
  // or negative, so the sum is where the player sees the caret, and that has to lie between 0 and
  // 450.
  phone.await("them above the keyboard", [&] {
    const auto caret = phone.place("_webCaret()");
    return caret && caret->y + moved() > 0 && caret->y + moved() < 450;
  });
  // The player puts the keyboard away and wants it back, which takes a new focus.
  phone.run("delete visualViewport.height; line.onfocus = () => window.isBack = true");
  phone.await("the whole picture", [&] { return moved() == 0; });
  phone.touch(message);
  phone.await("the keyboard again", [&] { return phone.run("return window.isBack") == true; });
  phone.touch("modalSupport/body/email/input");
  // The field for an address asks for a keyboard with "email" and for "none" of the automatic
  // capitals, and the two joined make the word compared here.
  phone.await("the keyboard again, for an address", [&] {
    return phone.run("return window.isBack && line.inputMode + line.autocapitalize") == "emailnone";
  });
  phone.type("zoé@lake.org");
  phone.await("it", [&] { return phone.run("return line.value") == "zoé@lake.org"; });
  phone.run("line.blur()");  // as phones do that tell of a keyboard put away
  phone.await("no caret", [&] { return !phone.place("_webCaret()"); });
}

TEST_F(Phones, APlayerHearsMusicShowsHisFaceAndInvitesOthers) {
  Phone phone(folder.path / "phone");
  phone.open(address + "#practised");
  goOnUntil(phone, "sharedMetaTopBar/buttonSettings");
  // Listens at the common output, every 30 milliseconds. A wave above 0.001 counts as heard and
  // moves heardAt on. So heardAt minus since tells how long there has been music, and the current
  // time minus heardAt how long it has been silent.
  phone.run(
      "const ear = sounds.device().createAnalyser(), heard = new Float32Array(ear.fftSize);"
      "sounds.out.connect(ear); window.since = window.heardAt = sounds.audio.currentTime;"
      "setInterval(() => {"
      "  ear.getFloatTimeDomainData(heard);"
      "  if (heard.some(wave => Math.abs(wave) > 0.001)) window.heardAt = sounds.audio.currentTime"
      "}, 30)");
  // Where the machine has no running sound device, every question about sound counts as answered,
  // so that the test can go on.
  auto hears = [&](const std::string& what) {  // where there is sound
    return phone.run("return sounds.audio.state != 'running' || " + what) == true;
  };
  phone.await("music that goes on", [&] { return hears("heardAt - since > 8"); });
  // Reads one second from the beginning of the tune and one from five seconds in, and looks for a
  // sample that differs.
  const std::string isNewLater =
      "(async () => {"
      "  const { tune } = Object.values(sounds.kept).find(sound => sound.tune);"
      "  const read = async from => (await sounds.readOgg(tune, from, 1)).getChannelData(0);"
      "  const first = await read(0), later = await read(5);"
      "  return first.some((wave, i) => wave != later[i])"
      "})()";
  EXPECT_TRUE(hears(isNewLater)) << "the same seconds come again and again";
  const std::string play = "sharedMainNavigator/buttonPlay";
  goOnUntil(phone, play);
  // Taps the same button ten times a second and counts the sources that aren't tunes. The original
  // function is still called, so the sounds really begin.
  phone.run(fingerAt(*phone.placeOf(play)) +
            "const begin = sounds.source; window.effects = 0;"
            "sounds.source = (sound, voice, out) => {"
            "  effects += !voice.isTune; return begin(sound, voice, out)"
            "};"
            "window.taps = setInterval(() => { land(); lift() }, 100)");
  phone.await("more sounds than there can be at once", [&] { return hears("effects > 32"); });
  // Must stop before the next touch, or the taps would keep coming in between.
  phone.run("clearInterval(taps)");
  phone.touch("sharedMetaTopBar/buttonSettings");
  const std::string music = "modalSettings/body/switches/music/end/toggle";
  phone.touch(music);
  // More than a second without a wave. The switch has to silence the tune that is playing.
  phone.await("silence", [&] { return hears("sounds.audio.currentTime - heardAt > 1"); });
  const std::string keptMute =  // when he switches it on and leaves at once; the page may end there
      "land(); lift(); show(false);"
      "const kept = FS.readFile('/data/store.json', { encoding: 'utf8' }); show(true);"
      "return JSON.parse(kept).musicMute";
  // Touch, hiding and reading happen in one script, with no frame between them. The 0 in the file
  // shows that the change was saved at the moment of hiding.
  EXPECT_EQ(phone.run(Show + fingerAt(*phone.placeOf(music)) + keptMute), 0);
  for (const std::string what : {"facebook/connect", "switches/notifications/end/toggle"})
    EXPECT_FALSE(phone.placeOf("modalSettings/body/" + what));  // a page could do neither
  phone.touch("modalSettings/body/doors/language");
  // The languages are one below the other, so 60 under the entry found is the next one. It is
  // tapped again until the page itself says that it is French.
  phone.await("a page in French", [&] {
    const auto english = phone.placeOf("chickletLanguageSelect(Clone)");
    if (english) phone.tap(*english + Vector{0, 60});  // the next one
    return phone.run("return document.documentElement.lang") == "fr";
  });

  // Stands in for the phone's own picker. The first time the player changes his mind, the second
  // time he picks a photo that is twice as wide as high.
  phone.run(
      "let pictures = 0; HTMLInputElement.prototype.click = function () {"
      "  if (!pictures++) return this.dispatchEvent(new Event('cancel'));"
      "  const photo = document.createElement('canvas'); photo.width = 3000; photo.height = 1500;"
      "  photo.getContext('2d').fillRect(0, 0, 1500, 1500);"
      "  photo.toBlob(png => {"
      "    const picked = new DataTransfer(); picked.items.add(new File([png], 'me.png'));"
      "    this.files = picked.files; this.dispatchEvent(new Event('change'))"
      "  })"
      "}");
  phone.touch("sharedMetaTopBar/avatar/frame");
  // Touched twice, because the first one is cancelled. The camera has to work again after that.
  for (int i = 0; i < 2; ++i) phone.touch("modalPlayerCard/StateLoaded/head/camera");
  const Files::Path pictures = folder.path / "server/uploads/1000";
  phone.await("his picture on the server", [&] { return !Files::List(pictures).empty(); });
  const auto picture = Texture::Decode(*Files::Read(pictures / Files::List(pictures).front()));
  // The photo keeps its shape on the way to the server: 3000 by 1500 gives two to one at whatever
  // size it is stored.
  EXPECT_EQ(picture->width(), 2 * picture->height());
  phone.run("history.back()");

  // Keeps the copied text only if Module.touched is set, since browsers allow copying as part of a
  // touch.
  phone.run(
      "document.addEventListener('copy', "
      "event => window.copied = Module.touched && event.target.value)");
  phone.touch("sharedMainNavigator/buttonFriends");
  phone.touch("sharedPanelFriends/referrals/invite/button");
  phone.touch("modalReferrals/body/ways/share");
  phone.await("his invitation, copied", [&] {
    return phone.run("return window.copied || ''").text().find(address + "pages/") !=
           std::string::npos;
  });
}

TEST_F(Phones, TwoFriendsSeeTheSameMatchAlsoAfterAReload) {
  Phone ann(folder.path / "ann"), bob(folder.path / "bob");
  // Opens the page and walks on until the friends' button is there. The two phones have folders of
  // their own, so the server sees two players.
  auto arrive = [&](Phone& phone, const std::string& link) {
    phone.open(address + link + "#practised");
    goOnUntil(phone, "sharedMainNavigator/buttonFriends");
  };
  arrive(ann, "");
  arrive(bob, "?ref=1000&");  // as her invitation says, whose number ends there
  ann.touch("sharedMainNavigator/buttonFriends");
  ann.touch("sharedPanelFriends/referrals/invite/button");
  ann.await("her guest", [&] { return ann.placeOf("chickletReferredPerson(Clone)").has_value(); });
  ann.run("history.back()");
  ann.touch("sharedPanelFriends/doors/search");
  ann.touch("modalUserSearch/body/query/input");
  std::optional<Vector> caret;
  // Keeps the caret's place in the empty field, which is where the first letter will begin.
  ann.await("the caret", [&] { return (caret = ann.place("_webCaret()")).has_value(); });
  ann.type("001");
  ann.tap(*caret);  // before the first letter
  // With the caret in front of "001", the 1 makes it 1001. At the end it would have made 0011, so
  // the tap must have moved the caret. The line break starts the search.
  ann.type("1\n");  // 1001 is the second player of this server
  ann.touch("chickletUserSearch(Clone)/StateNotFriends");
  ann.run("history.back()");  // the phone's own way out of a dialog
  ann.await("the list of friends, without the keyboard", [&] {
    return !ann.placeOf("modalUserSearch/body/query/search") &&
           ann.run("return document.activeElement.id != 'line'") == true;
  });
  bob.touch("sharedMainNavigator/buttonFriends");
  bob.touch("chickletFriends(Clone)/StateAsked/accept");
  ann.touch("chickletFriends(Clone)/StateFriends/challenge");
  // Remembers the length of the shaking, which the test can't feel.
  bob.run("navigator.vibrate = time => window.shaken = time");
  bob.touch("StateIncoming/accept");

  auto isMine = [](Phone& phone) { return phone.match()["isMine"].toBool().value_or(false); };
  // An empty match doesn't count, or two phones that show nothing would agree.
  auto agree = [&] {
    const Map hers = ann.match(), his = bob.match();
    return !hers.empty() && hers["board"] == his["board"] && hers["points"] == his["points"];
  };
  // Three words, laid by whoever is at turn. A round ends when her board has more tiles than after
  // the last one and both phones show the same board and points.
  for (int words = 0, tiles = 0; words < 3; ++words) {
    ann.await("the next word on both phones", [&] {
      if (tilesOn(ann.match()) > tiles) return agree();
      for (Phone* phone : {&ann, &bob})
        if (isMine(*phone)) phone->layBestWord();
      return false;
    });
    tiles = tilesOn(ann.match());
    if (words == 0) {
      // The first round tells him by shaking. Then she turns to another page: he has to learn of
      // it, and her sound has to stop until she is back.
      bob.await("his phone to shake", [&] { return bob.run("return window.shaken > 0") == true; });
      showPage(ann, false);
      bob.await("that she is away",
                [&] { return bob.match()["isRivalAway"].toBool().value_or(false); });
      ann.await("silence", [&] { return !(ann.run("return sounds.device().state") == "running"); });
      showPage(ann, true);
    }
    if (words != 1) continue;
    // As phones do with pages that are long in the background.
    ann.run(
        "window.isLost = true;"
        "GL.currentContext.GLctx.getExtension('WEBGL_lose_context').loseContext()");
    // The mark isLost was set in the old page, so its absence proves that a new one was loaded.
    // The match has to come back with at least the tiles it had and still agree with his.
    goOnUntil(ann, "the match in a new page", [&] {
      return ann.run("return !window.isLost") == true && tilesOn(ann.match()) >= tiles && agree();
    });
  }
}
}  // namespace
