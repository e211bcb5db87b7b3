#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "backend/Services.h"
#include "backend/store/Rows.h"
#include "support/Client.h"

// The backend itself, in the process of the test and on its clock. No thread and no port lies
// between, so the same touches always bring the same answers in the same frames.
class RealServer {
 public:
  explicit RealServer(Files::Path folder);
  ~RealServer();

  void connect();    // the app's forms, downloads and websockets go here from now on
  void restart();    // as after a kill: only what was written is still there
  void loseRooms();  // with a restart
  void step();       // once a frame: answers that are due, and the regular jobs

  const Files::Path& folder() const { return _folder; }
  backend::Services& services() { return *_services; }
  backend::World& world() { return _services->world; }
  // Behind the app's back, which learns of it with its next GetMe.
  void change(const std::function<void(backend::Rows&)>& work);
  Map row(int64_t user, std::string_view set, std::string_view key = "");
  // As if a room of that name had seen a match, played to its end unless `record` says something
  // else.
  void notePlayed(const std::string& room, const List& members, const Map& record = {});
  void believeResults();  // also of matches that the test cuts short, behind their room's back
  // Somebody else, without a screen, signed in. A WebSocket to world().keys.socket() reaches this
  // server too.
  Client player(const std::string& name);
  Client client();  // for a session that there is already: the player's other device, say

  enum class Trouble {
    None,
    Refusal,      // code -1, and nothing is done
    Delay,        // the answer takes three seconds
    LateRefusal,  // so does this one
    LostRequest,  // nothing is done, and the app finds no connection
    LostAnswer    // all is done, but the app finds no connection
  };
  // Asked for each command of the app ("" is the sign-in). Of a batch, the first one in trouble
  // decides for all.
  std::function<Trouble(const std::string& command)> trouble;
  void next(const std::string& command, Trouble what, int times = 1);  // sets trouble
  void cutSockets();
  bool reachable = true;  // false: no form arrives and no socket opens
  // Of those who open a socket from now on; empty for this machine.
  std::string visitorsAddress;

  std::vector<std::string> commands;  // what the app has sent, in order; batches taken apart
  int count(const std::string& command) const;

 private:
  class Line;
  struct Later {
    double due;
    std::function<void()> run;
  };
  void start();
  std::string answer(std::string_view address, const backend::Form& form);
  Trouble note(const Map& fields);

  const Files::Path _folder;
  std::unique_ptr<backend::Services> _services;
  std::vector<double> _regularsDue;
  std::deque<Later> _later;
  std::set<std::string> _done;  // ids of requests whose answers were lost
  std::vector<std::shared_ptr<Line>> _lines;
};
