#pragma once
#include <boost/asio/ip/address_v4.hpp>
#include <memory>
#include <optional>
#include <string>

namespace backend {
struct Services;

// Listens on this machine alone, unless it is told otherwise.
class Server {
 public:
  // Port 0 takes the wanted one, or any when that is in use. Throws when it cannot listen.
  Server(int port, int wanted);
  ~Server();

  std::string address() const;  // "http://127.0.0.1:8080"
  // Listens at that address, too; at none: only here, and whoever came in by the other one has to
  // go. What devices in the home network can ask is what anybody can.
  void openToHome(std::optional<boost::asio::ip::address_v4> address);
  void run(Services& services);  // until stop() or until the process is asked to end
  void stop();
  bool inUse() const;  // whether anybody is connected

 private:
  struct State;
  std::unique_ptr<State> _state;
};
}  // namespace backend
