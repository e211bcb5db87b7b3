#pragma once
#include <memory>
#include <string>

namespace backend {
struct Services;

// Listens on this machine only.
class Server {
 public:
  // Port 0 takes the wanted one, or any when that is in use. Throws when it cannot listen.
  Server(int port, int wanted);
  ~Server();

  std::string address() const;   // "127.0.0.1:8080"
  void run(Services& services);  // until stop() or until the process is asked to end
  void stop();
  bool inUse() const;  // whether anybody is connected

 private:
  struct State;
  std::unique_ptr<State> _state;
};
}  // namespace backend
