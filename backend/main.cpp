#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <cstdlib>
#include <iostream>

#include "backend/Channel.h"
#include "backend/Gate.h"
#include "backend/Presence.h"
#include "backend/Server.h"
#include "backend/World.h"
#include "engine/system/Files.h"
#include "engine/system/Log.h"

using namespace backend;

namespace {
// One server per data folder. The lock ends with the process, however that ends.
bool lock() {
  int file = open((Files::Data() / "lock").c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
  return file >= 0 && flock(file, LOCK_EX | LOCK_NB) == 0;
}
}  // namespace

// backend --port N --data DIR. Prints one line, "ready ADDRESS", as soon as clients can come. A second start with the
// same data folder prints the same line for the server that is running already, and ends.
int main(int count, char** arguments) try {
  int port = 0;
  Files::UseData("data/server");
  for (int i = 1; i + 1 < count; i += 2) {
    std::string_view name = arguments[i];
    if (name == "--port") port = std::atoi(arguments[i + 1]);
    if (name == "--data") Files::UseData(arguments[i + 1]);
  }
  Files::MakeFolder(Files::Data());
  chmod(Files::Data().c_str(), 0700);
  if (!lock()) {
    std::cout << "ready " << Keys().endpoint() << std::endl;
    return 0;
  }
  Log::Open(Files::Data());
  Server server(port, Keys().lastPort());
  World world(server.address());
  Gate gate(world);
  Channel channel(world);
  world.keys.publish(server.address());
  std::cout << "ready " << world.keys.endpoint() << std::endl;
  server.run({gate, world.downloads, {{"/socket", &channel}}, [&] { Presence::MoveInhabitants(world); }});
  Log::Debug("Stopped");
} catch (const std::exception& e) {
  std::cerr << e.what() << std::endl;
  return 1;
}
