#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>

namespace backend {
class Gate;
class Downloads;
class SocketService;

// Everything that can be reached behind the one port, HTTP and websockets alike. All of it runs on one thread.
struct Services {
  Gate& gate;
  const Downloads& downloads;
  std::map<std::string, SocketService*> sockets;  // by path
  std::function<void()> everyMinute;
};

// Listens on this machine only.
class Server {
 public:
  // Port 0 takes the wanted one, or any when that is in use. Throws when it cannot listen.
  Server(int port, int wanted);
  ~Server();

  std::string address() const;         // "127.0.0.1:8080"
  void run(const Services& services);  // until the process is asked to stop

 private:
  struct State;
  std::unique_ptr<State> _state;
};
}  // namespace backend
