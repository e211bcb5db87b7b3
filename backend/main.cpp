#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <iostream>
#include <thread>

#include "backend/Server.h"
#include "backend/Services.h"
#include "base/Clock.h"
#include "base/Files.h"
#include "base/Log.h"

using namespace backend;

namespace {
// One server per data folder. The lock ends with the process, however that ends; the file then still names the address
// under which clients can come, or nothing while the server is starting.
class FolderLock {
 public:
  bool take() {
    _file = open(path().c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
    if (_file < 0) throw std::runtime_error("Cannot write in " + Files::Data().string());
    return flock(_file, LOCK_EX | LOCK_NB) == 0 && ftruncate(_file, 0) == 0;
  }
  void announce(const std::string& address) {
    dprintf(_file, "%s", address.c_str());
    std::cout << "ready " << address << std::endl;
  }
  static std::string addressOfOther() {
    for (int tries = 0; tries < 100; ++tries) {
      if (auto address = Files::Read(path()); address && !address->empty()) return *address;
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    throw std::runtime_error("Another server has this data folder, but does not start");
  }

 private:
  static std::filesystem::path path() { return Files::Data() / "lock"; }
  int _file = -1;
};

// ./play tells by shared locks on files of the data folder what runs: "playing" is held by every game, which need not be
// connected to need its server, and "phones" by whoever lets the home network in. That one names the folder of the page.
bool isHeld(const char* name) {
  int file = open((Files::Data() / name).c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return false;
  bool held = flock(file, LOCK_EX | LOCK_NB) != 0;
  close(file);
  return held;
}

// Every player has up to three connections, and a process may at first have a thousand files.
void allowAllFiles() {
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);
}

constexpr const char* Usage = R"(backend [--port N] [--data DIR] [--idle SECONDS] [--page DIR] [--address URL]

Prints one line, "ready ADDRESS", as soon as clients can come. A second start with the same data folder prints the same
line for the server that is running already, and ends. With --idle it ends by itself when nobody has played for so long. --page serves the game for browsers from that folder,
and --address is how players reach it from outside, such as https://play.example.
)";
}  // namespace

int main(int count, char** arguments) try {
  int port = 0, idle = 0;
  std::string address;
  Files::Path page;
  Files::UseData("data/server");
  for (int i = 1; i < count; i += 2) {
    std::string name = arguments[i], value = i + 1 < count ? arguments[i + 1] : "";
    int number = Value(value).toInt().value_or(-1);
    if (name == "--help") return std::cout << Usage, 0;
    if (name == "--port" && number >= 0 && number < 65536)
      port = number;
    else if (name == "--idle" && number >= 0)
      idle = number;
    else if (name == "--data" && !value.empty())
      Files::UseData(value);
    else if (name == "--page" && Files::Exists(value))
      page = std::filesystem::absolute(value);
    else if (name == "--address" && (value.starts_with("https://") || value.starts_with("http://")))
      address = value.substr(0, value.find_last_not_of('/') + 1);
    else
      throw std::runtime_error("Not understood: " + name + " " + value + "\n\n" + Usage);
  }
  Files::MakeFolder(Files::Data());
  chmod(Files::Data().c_str(), 0700);
  FolderLock lock;
  if (!lock.take()) {
    std::cout << "ready " << FolderLock::addressOfOther() << std::endl;
    return 0;
  }
  Log::Open(Files::Data());
  Clock::App().readSystem(true);
  allowAllFiles();
  Server server(port, Keys().lastPort());
  Services services(address.empty() ? server.address() : address);
  lock.announce(services.world.keys.endpoint());

  int64_t usedAt = World::Now();
  auto endWhenIdle = [&] {
    if (server.inUse() || isHeld("playing")) usedAt = World::Now();
    if (idle && World::Now() - usedAt > idle) server.stop();
  };
  auto servePhones = [&] {
    const bool atHome = isHeld("phones");
    services.page.folder = atHome ? Files::Path(Files::Read(Files::Data() / "phones").value_or("")) : page;
    server.openToHome(atHome);
  };
  services.regulars.push_back({1, endWhenIdle});
  services.regulars.push_back({1, servePhones});
  server.run(services);
  Log::Debug("Stopped");
} catch (const std::exception& e) {
  std::cerr << e.what() << std::endl;
  return 1;
}
