#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>
#include <iostream>

#include "backend/Channel.h"
#include "backend/Gate.h"
#include "backend/Presence.h"
#include "backend/Server.h"
#include "backend/World.h"
#include "engine/system/Log.h"

namespace fs = std::filesystem;
using namespace backend;

namespace {
struct Options {
  int port = 0;
  fs::path data = "data/server", samples = SOURCE_FOLDER "/backend/data", words = SOURCE_FOLDER "/resources/words";
};

Options read(int count, char** arguments) {
  Options options;
  for (int i = 1; i + 1 < count; i += 2) {
    std::string name = arguments[i], value = arguments[i + 1];
    if (name == "--port") options.port = std::atoi(value.c_str());
    if (name == "--data") options.data = value;
    if (name == "--samples") options.samples = value;
    if (name == "--words") options.words = value;
  }
  return options;
}

// One server per data folder. The lock ends with the process, however that ends.
bool lock(const fs::path& folder) {
  int file = open((folder / "lock").c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
  return file >= 0 && flock(file, LOCK_EX | LOCK_NB) == 0;
}
}  // namespace

// Prints one line, "ready ADDRESS", as soon as clients can come. A second start with the same data folder prints the
// same line of the server that is running already, and ends.
int main(int count, char** arguments) try {
  Options options = read(count, arguments);
  fs::create_directories(options.data);
  chmod(options.data.c_str(), 0700);
  if (!lock(options.data)) {
    std::cout << "ready " << Keys(options.data).endpoint() << std::endl;
    return 0;
  }
  Log::Open(options.data);
  Server server(options.port, Keys(options.data).lastPort());
  World world({options.data, options.samples, options.words}, server.address());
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
