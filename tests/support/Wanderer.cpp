/*
 * Wanders through the app like a restless player, with habits drawn at random from a seed, and
 * watches for what no single test would look for. After each step it notes new views, looks for
 * dead ends and compares the counters on the screen with the backend's rows. The first failure
 * ends the walk, with a picture and the latest steps. All times are measured in _walked, the
 * seconds spent in wait(), and not on the app's clock, which restarts and absences push far ahead.
 */
#include "support/Wanderer.h"

#include <algorithm>
#include <iostream>

#include "base/Files.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "engine/system/Screen.h"
#include "engine/ui/Collider.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Interface.h"
#include "match/flow/MatchState.h"
#include "match/turns/LocalTurnManager.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/counters/Uncollected.h"
#include "server/transport/ServerRequest.h"
#include "support/Left.h"
#include "support/Table.h"

static constexpr float longFrame = 1.0f / 15, patience = 400;  // seconds
static constexpr size_t stepsKept = 30;

// The upper bound of whole() is excluded, so the list must not be empty. The result refers into
// the list: taken from a temporary array it has to be copied within the same statement.
template <class T>
static const auto& anyOf(const T& list, Random& random) {
  return list[size_t(random.whole(0, int(std::size(list))))];
}

// Of a template's file and of the node that was made from it.
static std::string plainName(std::string name) {
  // Cuts off what follows a bracket, then lowers the first letter: "ModalShop(Clone)" and
  // "modalShop" become the same name.
  name = name.substr(0, name.find('('));
  if (!name.empty()) name[0] = char(std::tolower(name[0]));
  return name;
}

static std::string pointText(Vector point) {
  return std::to_string(int(point.x)) + "," + std::to_string(int(point.y));
}

// The same seed feeds both this walker's own choices and the app's random sources, so a walk can
// be repeated. With trouble, one command in ten is refused, delayed or lost.
Wanderer::Wanderer(RealGame& game, int seed, bool withTrouble)
    : _game(game), _seed(seed), _withTrouble(withTrouble), _random(uint64_t(seed)) {
  std::cout << "Wandering with seed " << seed << (withTrouble ? ", in trouble" : "")
            << std::endl;  // also for a crash
  Random::Repeat(uint64_t(seed));
  for (const char* folder : {"resources/modal", "resources/shared"})
    for (const auto& file : std::filesystem::recursive_directory_iterator(Files::App() / folder))
      if (file.is_regular_file()) _templates.insert(plainName(file.path().stem()));
  followRequests();
  if (!withTrouble) return;
  using enum RealServer::Trouble;
  game.backend.trouble = [this](const std::string&) {
    return _random.whole(0, 10)
               ? None
               : anyOf(std::array{Refusal, Delay, LostRequest, LostAnswer}, _random);
  };
}

// The callback holds a pointer to this walker and must not outlive it in the backend.
Wanderer::~Wanderer() { _game.backend.trouble = nullptr; }

// Failures do not throw, so they are asked for twice. If a check has failed, no further step is
// taken and the picture shows the screen as the check found it.
void Wanderer::walk(float seconds) {
  if (!_game.launched()) restart();
  for (double end = _walked + seconds; _walked < end;) {
    look();
    checkProgress();
    checkCounters();
    if (!testing::Test::HasFailure()) step();
    if (testing::Test::HasFailure()) return fail("The walk ends here");
  }
}

// The weights add up to 1000, so every draw finds a habit. A draw of 600 leaves 43 after the first
// weight and -7 after the second, which means tapTwice. Whoever changes one weight has to balance
// it with another. A closed app, a focused field and the wish for a match come before the draw.
void Wanderer::step() {
  static const std::pair<int, void (Wanderer::*)()> habits[] = {
      {557, &Wanderer::tapControl}, {50, &Wanderer::tapTwice},
      {70, &Wanderer::tapAnywhere}, {220, &Wanderer::drag},
      {84, &Wanderer::rest},        {6, &Wanderer::leaveApp},
      {4, &Wanderer::restart},      {6, &Wanderer::breakConnections},
      {3, &Wanderer::becomeKeen}};
  if (App::Quits()) return restart();
  // Typing takes two steps of three while a field has the focus; the rest may tap elsewhere and
  // leave it.
  if (InputField::Focused() && _random.whole(0, 3)) return type();
  if (_walked < _keenUntil && _random.whole(0, 8)) return playOn();
  int drawn = _random.whole(0, 1000);
  for (auto [weight, habit] : habits)
    if ((drawn -= weight) < 0) return (this->*habit)();
}

// --- Looking ---

// For the art director: with PICTURES=1, each view as it is first met.
void Wanderer::portray(const std::map<std::string, Ref<Node>>& views) {
  if (views.empty() || !getenv("PICTURES")) return;
  // Gives views time to finish their entrance; some may be gone by then, hence the check below.
  _game.run(0.7f);
  for (const auto& [name, view] : views) {
    if (view && view->shown()) _game.picture("met_" + name + ".png");
  }
}

void Wanderer::look() {
  std::map<std::string, Ref<Node>> newViews;
  std::function<void(Node&)> visit = [&](Node& node) {
    if (!node.shown()) return;
    // The insertion into _met succeeds only once for each name, so a view is new just the first
    // time.
    if (std::string name = plainName(node.name);
        _templates.contains(name) && _met.insert(name).second)
      newViews[name] = node;
    for (Node* child : node.children()) visit(*child);
  };
  for (Node* root : Scene::Roots()) visit(*root);
  portray(newViews);
}

// Each try is a search of the whole scene, so no more are tried than are asked for.
std::vector<Wanderer::Target> Wanderer::reachableControls(size_t most,
                                                          const std::set<std::string>& names) {
  // Draws controls at random without repeating one, by swapping the drawn one to the end and
  // removing it. A control counts when its middle lies on the screen and the topmost thing there
  // belongs to it. An empty set of names admits all.
  std::vector<Target> targets;
  auto controls = Scene::All<Control>();
  while (!controls.empty() && targets.size() < most) {
    std::swap(controls[size_t(_random.whole(0, int(controls.size())))], controls.back());
    Control* control = controls.back();
    controls.pop_back();
    if (!names.empty() && !names.contains(control->node().name)) continue;
    Vector at = control->node().toScreen();
    if (!control->usable() || at.x < 0 || at.y < 0 || at.x > Screen::Width || at.y > Screen::Height)
      continue;
    auto under = Interface::Under(at);
    if (!under.empty() && under.front()->below(control->node()))
      targets.push_back({control->node().path(), at});
  }
  return targets;
}

// Spinners and clocks may go on in a dead end; what can be touched stays the same.
void Wanderer::checkProgress() {
  // The search through all controls is costly, so it is made once in 20 seconds of walking. A dead
  // end is therefore noticed up to 20 seconds after patience has run out.
  if (_walked < _nextCheck) return;
  _nextCheck = _walked + 20;
  std::set<std::string> offered;
  for (const Target& control : reachableControls(SIZE_MAX)) offered.insert(control.path);
  // Stores the new set and compares it with the one before; a single path more or less is
  // progress.
  if (std::exchange(_offered, offered) != offered) _lastProgress = _walked;
  if (_walked - _lastProgress > patience)
    ADD_FAILURE() << "A dead end, with " << offered.size() << " things to touch";
}

// Looks only at counters that consist of one cell of the player's own currencies. What waits to be
// collected is on the server already but not yet on the screen: with 500 there and 20 uncollected,
// 480 is right.
std::vector<std::string> Wanderer::falseCounters() const {
  std::vector<std::string> wrong;
  for (const PolishingTextTween* counter : Scene::All<PolishingTextTween>()) {
    const auto tokens = counter->oml() ? counter->oml()->tokens() : std::vector<Held<OstrandML>>();
    const auto cell =
        tokens.size() == 1 ? std::dynamic_pointer_cast<OstrandMLLeafCell>(tokens[0]) : nullptr;
    if (!cell || cell->rowSet() != "currencies" || cell->who() != Game::Me.get()) continue;
    const Map row = _game.backend.row(_game.me(), "currencies", cell->rowKey());
    const double truth = row["amount"].toDouble().value_or(0) - Uncollected::In(*counter->oml());
    if (counter->value() != truth)
      wrong.push_back(counter->node().path() + " shows " + Numbers::Shortest(counter->value()) +
                      ", not " + Numbers::Shortest(truth));
  }
  return wrong;
}

void Wanderer::followRequests() {
  _openRequests = 0;
  _requests = ServerRequest::OnActiveRequestCountChanged->add([this](int count) {
    // The time without an answer starts with the first open request and again whenever one is
    // finished. A further request on top of others does not reset it.
    if (_openRequests == 0 || count < _openRequests) _lastAnswer = _walked;
    _openRequests = count;
  });
}

// They may lag while a reward flies or waits to be collected, and while no answer comes at all.
void Wanderer::checkCounters() {
  constexpr float longestLag = 12, longestAnswer = 2;
  const bool lineIsDown = _openRequests > 0 && _walked - _lastAnswer > longestAnswer;
  // Only what is wrong now is carried over, so a counter that was right in between starts anew.
  // The key is the whole message with both numbers, so a counter that is still running never grows
  // old here. With the line down, all lags are forgotten.
  auto before = std::exchange(_falseSince, {});
  if (lineIsDown || !Game::Context()) return;
  for (const std::string& wrong : falseCounters()) {
    const double since = _falseSince[wrong] = before.emplace(wrong, _walked).first->second;
    if (_walked - since > longestLag) ADD_FAILURE() << wrong << " for " << _walked - since << " s";
  }
}

void Wanderer::fail(const std::string& why) {
  std::string steps;
  // Taken before anything else can move the screen.
  _game.picture("failed.png");
  for (const std::string& step : _steps) steps += "\n    " + step;
  ADD_FAILURE() << why << ": seed " << _seed << ", " << leftIn("pictures") / "failed.png" << steps;
}

void Wanderer::note(const std::string& what) {
  _steps.push_back(std::to_string(int(_walked)) + " s: " + what);
  // Only the latest steps are kept for the report of a failure; the log receives them all.
  if (_steps.size() > stepsKept) _steps.pop_front();
  Log::Debug("Wanderer, " + _steps.back());
}

std::string Wanderer::report() const {
  auto line = [](const char* title, const std::set<std::string>& names) {
    std::string text = title;
    for (const std::string& name : names) text += " " + name;
    return text + "\n";
  };
  std::set<std::string> never;
  // Needs both ranges sorted, which the sets are.
  std::ranges::set_difference(_templates, _met, std::inserter(never, never.end()));
  const auto& commands = _game.backend.commands;
  return line("Commands:", {commands.begin(), commands.end()}) + line("Met:", _met) +
         line("Never met:", never);
}

Vector Wanderer::anywhere() {
  return {float(_random.real(0, Screen::Width)), float(_random.real(0, Screen::Height))};
}

Vector Wanderer::somethingInTheWorld() {
  auto things = Scene::All<Collider>();
  // One touch in five goes just anywhere, even when there are things to hit.
  return things.empty() || !_random.whole(0, 5) ? anywhere()
                                                : anyOf(things, _random)->node().toScreen();
}

// --- Habits ---

void Wanderer::wait(float seconds) {
  // Long frames make the walk quicker. Half a second is int(7.5) + 1 = 8 frames, and even 0
  // seconds run one. This is the only place where _walked grows, so each habit has to end in a
  // wait or walk() would not come to its end.
  _game.frame(int(seconds / longFrame) + 1, longFrame);
  _walked += seconds + longFrame;
}

// He is curious: of three, he takes the one he has tapped least.
void Wanderer::tapControl() {
  const auto targets = reachableControls(3);
  if (targets.empty()) return tapAnywhere();
  // A path not tapped before counts as 0 and so goes first.
  tap(std::ranges::min(targets, {}, [this](const Target& one) { return _taps[one.path]; }));
}

void Wanderer::tap(const Target& target) {
  ++_taps[target.path];
  if (!_offered.contains(target.path))
    _lastProgress = _walked;  // it may be gone again before the next check
  note("tap " + target.path);
  // Taps the point and not the path, as the control may move or vanish before the finger is up.
  _game.tap(target.at);
  wait(anyOf(std::array{0.0f, 0.2f, 0.6f, 0.6f, 1.5f}, _random));
}

void Wanderer::tapTwice() {
  const auto targets = reachableControls(1);
  if (targets.empty()) return tapAnywhere();
  const Target& target = targets.front();
  note("tap twice " + target.path);
  _game.tap(target.at);
  // The second tap hits whatever the first has brought to this place.
  _game.tap(target.at);
  wait(0.5f);
}

void Wanderer::tapAnywhere() {
  Vector at = somethingInTheWorld();
  note("tap " + pointText(at));
  _game.tap(at);
  wait(0.5f);
}

void Wanderer::drag() {
  Vector from = somethingInTheWorld(), to = somethingInTheWorld();
  note("drag " + pointText(from) + " to " + pointText(to));
  _game.press(from);
  for (float share : {0.25f, 0.5f, 0.75f, 1.0f}) _game.moveTo(from + (to - from) * share);
  // One drag in ten is held for up to 8 seconds, so that turns and views can change under the
  // finger.
  if (!_random.whole(0, 10)) wait(float(_random.real(0, 8)));
  _game.lift();
  wait(0.3f);
}

bool Wanderer::tapIfFree(const char* path) {
  // Asked first because a tap on a covered node would fail the test.
  if (!RealGame::CanTouch(path)) return false;
  note(std::string("tap ") + path);
  _game.tap(path);
  wait(1.5f);
  return true;
}

// Now and then he means it, or he would never see a match to its end.
void Wanderer::becomeKeen() {
  note("wants a match");
  _keenUntil = _walked + 300;
}

void Wanderer::headForTheTable() {
  const auto ways = reachableControls(1, {"close", "anyway", "play", "buttonPlay"});
  // One time in three he taps something else, in case the way to a match is blocked by a view
  // without these names.
  ways.empty() || !_random.whole(0, 3) ? tapControl() : tap(ways.front());
}

// Plays one move of a match, or heads for one when there is none. The wish ends with the match, or
// after 100 seconds without progress, when the ordinary habits take over.
void Wanderer::playOn() {
  if (!Context::Get<LocalTurnManager>()) return headForTheTable();
  const bool wantsAnotherWord = _walked - _lastProgress > patience / 4;  // a tutor does
  if (Context::Get<MatchState>()->over() || wantsAnotherWord) {
    _keenUntil = 0;
    return;
  }
  if (!Table::IsMyTurn()) return wait(1);
  if (!tapIfFree("shuffle")) return tapControl();  // it recalls what lies on the board
  // The turn is asked for again, since the wait after the shuffle may have used it up.
  if (Table::IsMyTurn() && Table(_game).layBestMove()) tapIfFree("submitArea/submit");
}

void Wanderer::type() {
  static const std::string texts[] = {"Robin",
                                      "Quill Club",
                                      "a",
                                      "",
                                      "   ",
                                      "OWL",
                                      "12",
                                      "<b><size=400>",
                                      "{0} %s '\"\\",
                                      "مرحبا 你好 👩‍👩‍👧",
                                      "me@example.org",
                                      std::string(3000, 'W')};
  const std::string& text = anyOf(texts, _random);
  note("type " + text.substr(0, 40));
  InputField::Focused()->press(InputField::Key::All);
  InputField::Focused()->insert(text);
  // Asked anew, because the field may lose the focus while the text goes in.
  if (InputField* field = InputField::Focused())
    _random.whole(0, 2) ? field->press(InputField::Key::Enter) : field->blur();
  wait(0.2f);
}

void Wanderer::rest() {
  float seconds = anyOf(std::array{1.0f, 2.0f, 5.0f, 15.0f}, _random);
  note("wait " + std::to_string(int(seconds)) + " s");
  wait(seconds);
}

// The app is paused while the clock runs on, from 5 seconds to 25 hours, so that daily and timed
// things fall due on the return.
void Wanderer::leaveApp() {
  int seconds = anyOf(std::array{5, 90, 4000, 90000}, _random);
  note("away for " + std::to_string(seconds) + " s");
  App::Paused(true);
  _game.pass(seconds);
  App::Paused(false);
  wait(0.5f);
}

void Wanderer::restart() {
  int seconds = anyOf(std::array{0, 10, 3600, 86400, 8 * 86400}, _random);
  note("start after " + std::to_string(seconds) + " s");
  _game.launch(seconds);
  // The launch begins with fresh globals, so the subscription has to be made again and the count
  // of open requests starts at 0.
  followRequests();
  wait(2);
}

void Wanderer::breakConnections() {
  if (!_withTrouble) return rest();
  int seconds = anyOf(std::array{0, 3, 12}, _random);
  note("no connection for " + std::to_string(seconds) + " s");
  // Closed before the sockets are cut, or the app could connect again at once. One time in three
  // the backend restarts as well and keeps only what it has written.
  _game.backend.reachable = false;
  _random.whole(0, 3) ? _game.backend.cutSockets() : _game.backend.restart();
  wait(float(seconds));
  _game.backend.reachable = true;
}
