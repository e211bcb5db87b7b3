#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "backend/World.h"
#include "backend/gate/Gate.h"
#include "backend/people/Channel.h"
#include "backend/rooms/RoomService.h"
#include "backend/store/Copies.h"
#include "backend/wire/Page.h"

namespace backend {
// Everything that can be reached behind the one port, HTTP and websockets alike. All of it runs on
// one thread.
struct Services {
  explicit Services(const std::string& address);  // where clients reach this server

  World world;
  Page page;
  Gate gate{world};
  Channel channel{world};
  RoomService rooms{world};
  Copies copies{world};

  std::map<std::string, SocketService*> sockets;  // by path
  struct Regular {
    double seconds;
    std::function<void()> run;
  };
  std::vector<Regular> regulars;  // each runs at the start too
};
}  // namespace backend
