#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace backend {
class Gate;
class Downloads;
class SocketService;

// Everything that can be reached behind the one port, HTTP and websockets alike. All of it runs on one thread.
struct Services {
  Gate& gate;
  const Downloads& downloads;
  std::map<std::string, SocketService*> sockets;  // by path
  struct Regular {
    int seconds;
    std::function<void()> run;
  };
  std::vector<Regular> regulars;
};

// Listens on this machine only.
class Server {
 public:
  // Port 0 takes the wanted one, or any when that is in use. Throws when it cannot listen.
  Server(int port, int wanted);
  ~Server();

  std::string address() const;         // "127.0.0.1:8080"
  void run(const Services& services);  // until stop() or until the process is asked to end
  void stop();
  bool inUse() const;  // whether anybody is connected

 private:
  struct State;
  std::unique_ptr<State> _state;
};
}  // namespace backend
