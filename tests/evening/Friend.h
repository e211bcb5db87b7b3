#pragma once
#include "core/root/Game.h"
#include "match/duel/Seat.h"
#include "support/RealGame.h"

// A second player with the whole app in a process of his own, on the server and the clock of the
// game. In a match he plays by himself; all else he does on request.
class Friend {
 public:
  explicit Friend(RealGame& game, int seed = 7) : _game(game), _seed(seed) {
    _stepped = App::EachFrame(FrameStage::Net).add([this] { step(); });
    game.await([this] { return _seat.is("started"); });
    ask({{"enter", "contextMain"}});
  }

  std::string id() const { return std::string(_seat.report["user"].text()); }
  void touch(const char* path) { ask({{"touch", path}}); }
  void send(const char* command, Map fields) {
    ask({{"send", command}, {"fields", std::move(fields)}});
  }
  const Value& report() const { return _seat.report; }

  // See DuelDevice::followWish; it is done meanwhile.
  void wish(Map wish) { _seat.wish = std::move(wish); }
  void ask(Map what) {
    wish(std::move(what));
    _game.await([this] { return _seat.wish.isNone(); });
    _game.run(4 * Step);  // until the server has heard of it
  }

 private:
  static constexpr float Step = 0.25f;

  void step() {
    const double now = Clock::App().utc;
    if (now < _steppedAt + Step) return;
    _steppedAt = now;
    _seat.link.serve();
    Map orders{{"until", now}, {"seconds", Step}, {"mail", _seat.link.due()}, {"wish", _seat.wish}};
    if (const Files::Path& folder = _game.backend.folder(); std::exchange(_seat.launchAt, 0))
      orders.set("launch", Map{{"seed", _seed},
                               {"server", (folder / "server.json").string()},
                               {"folder", (folder / ("friend" + std::to_string(_seed))).string()}});
    _seat.wire->tell(orders);
    _seat.report = _seat.wire->hear();
    EXPECT_FALSE(_seat.report.isNone()) << "The friend's app has crashed";
    EXPECT_EQ(_seat.report["errors"].list(), List());
    _seat.link.take(_seat.report["mail"].list());
    if (_seat.report["granted"] == true) _seat.wish = {};
  }

  RealGame& _game;
  const int _seed;
  Random _random{uint64_t(_seed)};
  Seat _seat{_random};
  double _steppedAt = 0;
  Subscription _stepped;
};
