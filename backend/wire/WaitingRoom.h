#pragma once
#include <algorithm>
#include <boost/asio/ip/tcp.hpp>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>

namespace backend {
using TcpSocket = boost::asio::ip::tcp::socket;

// Connections that cost us something while we wait for them. When there is no more room, the
// address that takes most of it loses the one that has waited longest, so nobody can take all the
// places.
class WaitingRoom {
 public:
  using Seat = std::shared_ptr<TcpSocket>;  // taken as long as it is held; the socket is not his
  explicit WaitingRoom(size_t room = SIZE_MAX) : _room(room) {}

  [[nodiscard]] Seat seat(TcpSocket& socket, const std::string& address, size_t width = 1) {
    if (!width) return nullptr;
    const int64_t number = ++_last;
    Home& home = _homes[address];
    home.seats.emplace(number, Place{&socket, width});
    home.taken += width;
    _taken += width;
    if (_taken > _room) closeOne();
    return Seat(&socket, [this, address, number](TcpSocket*) { leave(address, number); });
  }

  void closeOne() {
    const auto most = std::ranges::max_element(_homes, {}, [](const auto& each) {
      return std::pair(each.second.taken, -each.second.seats.begin()->first);
    });
    if (most == _homes.end()) return;
    const auto [number, place] = *most->second.seats.begin();
    boost::system::error_code ignored;
    place.socket->close(ignored);
    leave(std::string(most->first), number);
  }

  void closeAll() {
    while (_taken) closeOne();
  }

 private:
  struct Place {
    TcpSocket* socket;
    size_t width;
  };
  struct Home {
    size_t taken = 0;
    std::map<int64_t, Place> seats;  // in the order in which they came
  };

  void leave(const std::string& address, int64_t number) {
    const auto home = _homes.find(address);
    if (home == _homes.end()) return;
    const auto seat = home->second.seats.find(number);
    if (seat == home->second.seats.end()) return;
    home->second.taken -= seat->second.width;
    _taken -= seat->second.width;
    home->second.seats.erase(seat);
    if (home->second.seats.empty()) _homes.erase(home);
  }

  size_t _room, _taken = 0;
  int64_t _last = 0;
  std::map<std::string, Home> _homes;  // by address
};
}  // namespace backend
