// One of the two devices of a duel: the whole app in a process of its own, whose clock and network
// are the referee's.
#include "backend/wire/Downloads.h"
#include "base/Files.h"
#include "base/Global.h"
#include "base/Log.h"
#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardCell.h"
#include "club_board/board/ClubBoardManager.h"
#include "club_board/views/SharedClubBoardCell.h"
#include "club_board/views/SharedClubTile.h"
#include "core/dialogs/MonoModal.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/rows/OstrandRowSet.h"
#include "engine/net/SocketConnection.h"
#include "engine/net/Web.h"
#include "engine/ui/Input.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Text.h"
#include "main_screen/welcome/BootStrap.h"
#include "match/duel/Bot.h"
#include "match/duel/Wire.h"
#include "match/flow/MatchState.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/rooms/RoomConnectionManager.h"
#include "match/turns/RoundManager.h"
#include "match/turns/TurnTimeManager.h"
#include "match_screen/challenges/ModalP2PChallenge.h"
#include "server/start/Config.h"
#include "server/transport/RequestMaker.h"
#include "server/transport/ServerRequest.h"
#include "server/transport/ServerTime.h"
#include "support/Stage.h"

namespace {
class DuelDevice : public Stage {
 public:
  // One step of the clock: takes the referee's orders and mail, and gives the report.
  Map step(const Value& order) {
    // Launch and mail come first, so that the wish, the bot and the frame already meet their
    // effects. Each order must carry `until` and `seconds`, which are read without a check.
    double until = *order["until"].toDouble();
    float seconds = *order["seconds"].toFloat();
    // The fresh app starts `seconds` before `until`, and this step's frame makes up the
    // difference: until 100 with 0.1 seconds starts the clock at 99.9.
    if (order["launch"].isMap()) launch(order["launch"], until - seconds);
    for (const Value& letter : order["mail"].list()) open(letter);
    // The flag is tested last, so an order that comes before start-up is complete does not use it
    // up. After that the match is entered once per launch.
    if (order["play"].isText() && BootStrap::Complete && !std::exchange(_hasEntered, true)) {
      PlayState::RoomName = std::string(order["play"].text());
      Game::reloadScene("contextPlay");
    }
    followWish(order["wish"]);
    if (phase() == "playing" && order["handsOff"] != true) _bot->act(seconds);
    // Laying a club word runs frames of its own, which may already have passed `until`; the frame
    // then gets 0 instead of a negative time.
    frame(1, float(std::max(0.0, until - Clock::App().utc)));

    _report.set("phase", phase());
    if (Game::Me) _report.set("user", Game::Me->id());
    if (phase() == "playing")
      _report.set("against", Context::Get<LocalPlayerManager>()->upperPlayer().userId());
    if (Node* banner = Scene::Find("sharedPostGame/result/banner/text"))
      _report.set("verdict", banner->need<Text>().text());
    if (auto board = ClubBoardManager::Board()) _report.set("club", viewOfClubBoard(*board));
    // Where a dragged tile makes others move is told when it is let go.
    if (order["show"] == true && phase() == "playing" && _turnEndsAt && !_bot->isDragging())
      _report.set("running", Map{{nameOfTurn(), viewOfRunningTurn(_turnEndsAt)}});
    // Hands over what has gathered since the last step and leaves the report empty, so news is
    // told once.
    return std::exchange(_report, {});
  }

  [[noreturn]] void quit() {
    // `_exit` neither destroys static objects nor flushes streams, so the app is ended and the
    // output flushed by hand first.
    end();
    std::fflush(nullptr);
    _exit(0);  // without a verdict of its own
  }

 private:
  // The app's end of a socket: what it sends or closes goes to the referee as mail under this
  // number, and what comes back is raised by `open`.
  class Tunnel : public WebSocket::Connection {
   public:
    Tunnel(DuelDevice& device, int number) : _device(device), _number(number) {}
    void send(std::string bytes, Frame) override {
      _device.post({{"socket", _number}, {"text", bytes}});
    }
    void close() override {
      isOpen = false;
      _device.post({{"socket", _number}, {"close", true}});
    }
    void drop() override { close(); }

   private:
    DuelDevice& _device;
    int _number;
  };

  void launch(const Value& how, double now) {
    auto seed = uint64_t(*how["seed"].toLong());
    _bot = nullptr;
    end();
    Random::Repeat(seed);
    GlobalState::ResetAll();  // with chances of this seed
    begin();
    _report.remove("mail");  // a killed app says no farewell
    // `_numbers` is not reset, so a late answer to the app before this launch carries a number
    // that neither map knows, and it is dropped.
    _forms.clear();
    _tunnels.clear();
    _hasEntered = false;

    _bot = std::make_unique<Bot>(*this, seed);
    Clock::App().utc = now;
    Files::MakeFolder(how["folder"].text());
    Files::UseData(how["folder"].text());
    Config::UseServer(how["server"].text());
    // Has to come before the scene is loaded, whose start-up may already ask for the network.
    useRefereesNetwork();
    Game::OnContextChange->listen(nullptr, [this](Node*, Node* context) { watch(*context); });
    Log::Added->listen(nullptr,
                       [this](const std::string& text, const std::string&, Log::Level level) {
                         if (level >= Log::Level::Error) add("errors", text);
                       });
    expectError("");  // they are the referee's to judge
    Game::StartUp = BootStrap::Run;
    Scene::Load("Game");
  }

  // What the referee wants of the person at the device; it is repeated until it has been granted.
  void followWish(const Value& wish) {
    if (wish.isNone()) return;
    if (wish["enter"].isText()) {  // with nothing due on arrival
      Game::Me->getRowSet("freebies").getOrCreate(1)->set("last", ServerTime::Now());
      Game::Me->personal()->set("mainTutorial", 1);
      Game::reloadScene(std::string(wish["enter"].text()));
    }
    if (wish["challenge"].isText())
      ModalP2PChallenge::Make(OstrandAuthorityServer::Singleton().get<User>(wish["challenge"]));
    if (wish["send"].isText())
      ServerRequest::Send(std::string(wish["send"].text()), {}, wish["fields"].map(), {});
    if (wish["wheel"].isNumber()) Input::Wheel({540, 960}, *wish["wheel"].toFloat());
    if (wish["lay"].isList()) layClubWord(wish["lay"].list());
    if (wish["read"] == true) MonoModal::CloseAll();
    // Leaving before `granted` is set brings the wish back, so in a combined wish the actions
    // above would be done again on each try.
    if (wish["see"].isText() && !Scene::Find(wish["see"].text())) return;
    if (wish["touch"].isText()) {
      Node* target = Scene::Find(wish["touch"].text());
      const auto under = target ? Interface::Under(target->toScreen()) : std::vector<Node*>();
      // Names what lies on top at that point, even if it belongs to the target; only `granted`
      // tells that the tap was made.
      _report.set("obstacle", !target         ? "it is not shown"
                              : under.empty() ? ""
                                              : under.front()->path());
      // Without a target `under` is empty, so this also keeps the lines below from following a
      // null pointer.
      if (under.empty() || !under.front()->below(*target)) return;
      // The target must be at the same spot in two tries running, so a first look usually just
      // notes the place.
      if (std::exchange(_lastSeenAt, target->toScreen()) != target->toScreen())
        return;  // it still moves
      tap(wish["touch"].text());
    }
    _report.set("granted", true);
  }

  // Of each tile its column, row and letter id.
  void layClubWord(const List& tiles) {
    const ClubBoard& board = *ClubBoardManager::Board();
    // Reads the place anew at each call, since it changes when the board is moved.
    auto cell = [&](int col, int row) {
      return pixel(board.getCell(col, row)->sharedCell->node().worldPosition());
    };
    // Calls back what was refused.
    tap(pixel(node("sharedClubBoardTiles/shuffle").worldPosition()));
    // The last word has moved the board.
    drag(cell(5, 5), cell(5, 5) + Vector{540, 1000, cell(10, 10).z} - cell(10, 10));
    for (const Value& tile : tiles) {
      // A tile out of its slot no longer fits, so a letter needed twice takes a second tile. A
      // letter that the hand lacks is passed over.
      auto fits = [&](const ClubTile* held) { return held->slot && tile.at(2) == held->letterId; };
      if (auto held = std::ranges::find_if(board.tilesHand, fits); held != board.tilesHand.end())
        drag(pixel((*held)->sharedTile->node().worldPosition()),
             cell(*tile.at(0).toInt(), *tile.at(1).toInt()));
    }
  }

  void drag(Vector from, Vector to) {
    press(from);
    moveTo(from + Vector{0, 16});
    moveTo(to);
    frame(3, 0.1f);
    lift();
  }

  static Map viewOfClubBoard(const ClubBoard& board) {
    // Column, row and letter id, the same three that `layClubWord` takes.
    List locked;
    for (const ClubTile* tile : board.tilesBoard)
      locked.push_back(List{tile->cell->col, tile->cell->row, tile->letterId});
    return {{"locked", locked},
            {"hand", board.tilesHand.size()},
            {"ready", Context::Get<ClubBoardManager>()->inputActive()}};
  }

  void useRefereesNetwork() {
    RequestMaker::Carrier = [this](const std::string& url, const Map& fields,
                                   const RequestMaker::Files&, const std::string& id,
                                   RequestMaker::Done done) {
      // Forms and sockets draw on one counter whose first number is 1, so no number stands for
      // both. The callback waits in `_forms` until `open` gets the answer.
      _forms[++_numbers] = std::move(done);
      post({{"form", _numbers}, {"url", url}, {"fields", fields}, {"id", id}});
    };
    WebSocket::Dial = [this](const std::string& address) {
      post({{"socket", ++_numbers}, {"dial", address}});
      return _tunnels[_numbers] = std::make_shared<Tunnel>(*this, _numbers);
    };
    Web::Source = [](const std::string& address) {
      backend::Downloads downloads("http://127.0.0.1:9");
      // Cuts off the query: `a.png?v=2` is looked up as `a.png`. Without a `?`, `find` gives npos
      // and the address stays whole.
      auto file = downloads.get(downloads.path(address.substr(0, address.find('?'))));
      return file ? WebReply{true, 200, "", file->bytes}
                  : WebReply{false, 404, "HTTP status 404", ""};
    };
  }

  void open(const Value& letter) {
    std::string bytes(letter["bytes"].text());
    // A letter without a form number counts as 0, which is never handed out. `extract` takes the
    // callback out of the map before it runs, so it is called once and may itself send new forms.
    if (auto form = _forms.extract(letter["form"].toInt().value_or(0)))
      return form.mapped()({true, 200, "", bytes});
    auto tunnel = _tunnels.find(letter["socket"].toInt().value_or(0));
    if (tunnel == _tunnels.end()) return;
    auto kind = SocketEvent::Kind(*letter["kind"].toInt());
    // Set before the event is raised, so that listeners meet the new state; other kinds leave it
    // alone.
    if (kind == SocketEvent::Kind::Opened || kind == SocketEvent::Kind::Closed)
      tunnel->second->isOpen = kind == SocketEvent::Kind::Opened;
    tunnel->second->raise(kind, bytes);
  }

  void watch(Node& context) {
    // A context without a `RoundManager` runs no match. The two fields are reset even then, so
    // nothing of the last match remains.
    auto* rounds = context.get<RoundManager>();
    _isFound = false;
    _turnEndsAt = 0;
    if (!rounds) return;
    context.need<PlayState>().onRoomJoined.listen(nullptr, [this](bool) { _isFound = true; });
    // A point in time can be compared between devices, unlike the seconds left: at 1000 with 25
    // left it is 1025.
    context.need<TurnTimeManager>().onTimeLeftChanged.listen(
        nullptr, [this](double left, float) { _turnEndsAt = ServerTime::NowAccurate() + left; });
    // The 0 holds back the view of a running turn until the clock reports again. Ended turns are
    // filed by name, so several within one step are all kept.
    rounds->onPostTurnEntered.listen(nullptr, [this](Turn& turn) {
      _turnEndsAt = 0;
      _report.edit("ended").editMap().set(nameOfTurn(), viewOfEndedTurn(turn));
    });
  }

  static std::string nameOfTurn() {
    // Round and turn, as in 3.1, give both devices the same key for the same turn.
    auto rounds = Context::Get<RoundManager>();
    return std::to_string(rounds->currentRound()) + "." + std::to_string(rounds->currentTurn());
  }

  std::string phase() const {
    auto* match = Game::Context() ? Game::Context()->get<MatchState>() : nullptr;
    if (!match) return BootStrap::Complete ? "started" : "starting";
    if (match->over()) return "over";
    bool stands = match->preGameDone() && _isFound;
    return stands                                            ? "playing"
           : Context::Get<RoomConnectionManager>()->actors() ? "in a room"
                                                             : "searching";
  }

  void add(std::string_view list, Value entry) {
    _report.edit(list).editList().push_back(std::move(entry));
  }
  void post(Map letter) { add("mail", std::move(letter)); }

  Map _report;
  int _numbers = 0;
  std::map<int, RequestMaker::Done> _forms;
  std::map<int, std::shared_ptr<Tunnel>> _tunnels;
  bool _hasEntered = false, _isFound = false;
  double _turnEndsAt = 0;  // 0 while no clock runs
  Vector _lastSeenAt;
  std::unique_ptr<Bot> _bot;
};
}  // namespace

// No test: the referee starts this program again with this name alone.
TEST(Duel, DISABLED_Device) {
  const char* file = std::getenv(Wire::Variable);
  // Without the variable this is an ordinary test run, and there is no referee to listen to.
  if (!file) return;
  Wire wire(std::atoi(file));
  DuelDevice device;
  for (Value order; !(order = wire.hear()).isNone();) wire.tell(device.step(order));
  device.quit();
}
