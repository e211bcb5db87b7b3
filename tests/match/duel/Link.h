#pragma once
#include <deque>
#include <map>
#include <memory>

#include "base/Random.h"
#include "base/Value.h"
#include "engine/net/WebSocket.h"

// The network between one device of a duel and the backend in the referee's process:
// slow, and sometimes cut.
class Link {
 public:
  explicit Link(Random& random) : _random(random) {}

  double slowest = 0;  // seconds that a letter may take

  void take(const List& mail);  // from the device
  void serve();                 // hands the backend what has reached it
  List due();                   // for the device

  // Whatever the sockets carry is lost from now on. Each end learns of it after so many seconds,
  // and no new socket opens until the device has known it for `offline` more. Forms still pass:
  // they are repeated until they do.
  void cut(double deviceLearns, double serverLearns, double offline);
  double quietFor() const;  // seconds without an event of a room, and without a cut

 private:
  struct Letter {
    double due;
    Value content;
  };
  struct Line {
    std::unique_ptr<WebSocket> socket;
    double dropAt = 0;  // not 0: it is cut
  };

  void post(std::deque<Letter>& mail, Value content, double delay);
  void deliver(const Value& letter);
  void tellDevice(int socket, SocketEvent::Kind kind, const std::string& bytes = "");

  Random& _random;
  std::deque<Letter> _up, _down;
  std::map<int, Line> _lines;
  double _offlineUntil = 0, _busyUntil = 0;
};
