#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <iostream>
#include <sstream>
#include <thread>
#include <utility>

#include "backend/Services.h"
#include "backend/store/Samples.h"
#include "backend/wire/HomeNetwork.h"
#include "backend/wire/Server.h"
#include "base/Clock.h"
#include "base/Files.h"
#include "base/Log.h"

using namespace backend;

namespace {
// When the newest part of this server was written, its tables and prices among them, in
// milliseconds.
int64_t newestPart() {
  double newest = Files::WrittenAt(std::filesystem::read_symlink("/proc/self/exe"));
  for (const auto& entry : std::filesystem::recursive_directory_iterator(Samples::Folder()))
    newest = std::max(newest, Files::WrittenAt(entry.path()));
  return int64_t(newest * 1000);
}

// One server per data folder. The lock ends with the process, however that ends. The file then
// still names the address under which clients can come and how new the server is, or nothing while
// it is starting.
class FolderLock {
 public:
  // False when another server runs here that is as new; then `address` is where. An older one has
  // to make room: its matches go on here.
  bool take() {
    _file = open(path().c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
    if (_file < 0) throw std::runtime_error("Cannot write in " + Files::Data().string());
    pid_t asked = 0;
    for (int tries = 0; flock(_file, LOCK_EX | LOCK_NB); ++tries) {
      constexpr int patience = 100, longest = 300;
      if (tries == longest)
        throw std::runtime_error("Another server has this data folder, but does not start");
      std::istringstream told(Files::Read(path()).value_or(""));
      int64_t newest = 0;
      told >> address >> newest;
      if (!address.empty() && newest >= _newest) return false;
      // Once: a second signal would break off its goodbye.
      const pid_t older = address.empty() ? 0 : holder();
      if (older && tries >= patience) kill(older, SIGKILL);
      if (older && std::exchange(asked, older) != older) kill(older, SIGTERM);
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    return ftruncate(_file, 0) == 0;
  }
  void announce() {
    dprintf(_file, "%s\n%ld\n", address.c_str(), _newest);
    std::cout << "ready " << address << std::endl;
  }

  std::string address;

 private:
  static std::filesystem::path path() { return Files::Data() / "lock"; }

  // The server that has the lock, or 0.
  pid_t holder() const {
    struct stat file {};
    fstat(_file, &file);
    const std::string place = ":" + std::to_string(file.st_ino) + " ";
    std::ifstream locks("/proc/locks");  // "1: FLOCK ADVISORY WRITE 4711 fe:00:1234 0 EOF"
    for (std::string line, word; std::getline(locks, line);) {
      pid_t id = 0;
      std::istringstream(line) >> word >> word >> word >> word >> id;
      std::ifstream("/proc/" + std::to_string(id) + "/comm") >> word;
      if (line.find(place) != line.npos && word == "backend") return id;
    }
    return 0;
  }

  const int64_t _newest = newestPart();
  int _file = -1;
};

// ./play tells by shared locks on files of the data folder what runs: "playing" is held by every
// game, which need not be connected to need its server, and "phones" by whoever lets the home
// network in. That one names the folder of the page.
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

constexpr const char* Usage =
    R"(backend [--port N] [--data DIR] [--idle SECONDS] [--page DIR] [--address URL] [--portal URL]
backend --home

Prints one line, "ready ADDRESS", as soon as clients can come. A second start with the same data
folder prints the same line for the server that is running already, and ends; but it replaces one
that is older than itself or its tables. With --idle it ends by itself when nobody has played for so
long. --page serves the game for browsers from that folder, and --address is how players reach it
from outside, such as https://play.example. --portal, once for each, names a site that may show the
game inside a page of its own. --home only tells this machine's address in its home network, and
fails when there is none.
)";

bool isOfTheWeb(const std::string& address) {
  return address.starts_with("https://") || address.starts_with("http://");
}

// Of a site alone: it becomes part of a list in a header.
bool isSite(const std::string& address) {
  const size_t host = address.find("//") + 2;
  constexpr const char* parts =
      "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.-:*";
  return isOfTheWeb(address) && address.size() > host &&
         address.find_first_not_of(parts, host) == address.npos;
}

// 0 when there is one.
int tellHomeAddress() {
  const auto address = homeAddress();
  if (address) std::cout << address->to_string() << std::endl;
  return address ? 0 : 1;
}
}  // namespace

int main(int count, char** arguments) try {
  int port = 0, idle = 0;
  std::string address, portals;
  Files::Path page;
  Files::UseData("data/server");
  for (int i = 1; i < count; i += 2) {
    std::string name = arguments[i], value = i + 1 < count ? arguments[i + 1] : "";
    int number = Value(value).toInt().value_or(-1);
    if (name == "--home") return tellHomeAddress();
    if (name == "--help") {
      std::cout << Usage;
      return 0;
    }
    if (name == "--port" && number >= 0 && number < 65536)
      port = number;
    else if (name == "--idle" && number >= 0)
      idle = number;
    else if (name == "--data" && !value.empty())
      Files::UseData(value);
    else if (name == "--page" && Files::Exists(value))
      page = std::filesystem::absolute(value);
    else if (name == "--page" && !value.empty())
      throw std::runtime_error("There is no page in " + value +
                               " yet: platform/web/build makes it");
    else if (name == "--address" && isOfTheWeb(value))
      address = value.substr(0, value.find_last_not_of('/') + 1);
    else if (name == "--portal" && isSite(value))
      portals += (portals.empty() ? "" : " ") + value;
    else
      throw std::runtime_error("Not understood: " + name + " " + value + "\n\n" + Usage);
  }
  Files::MakeFolder(Files::Data());
  chmod(Files::Data().c_str(), 0700);
  FolderLock lock;
  if (!lock.take()) {
    std::cout << "ready " << lock.address << std::endl;
    return 0;
  }
  Log::Open(Files::Data());
  Clock::App().readSystem(true);
  allowAllFiles();
  Server server(port, Keys().lastPort());
  Services services(address.empty() ? server.address() : address);
  services.page.portals = portals;
  lock.address = services.world.keys.endpoint();
  lock.announce();

  int64_t usedAt = World::Now();
  auto endWhenIdle = [&] {
    if (server.inUse() || isHeld("playing")) usedAt = World::Now();
    if (idle && World::Now() - usedAt > idle) server.stop();
  };
  auto servePhones = [&] {
    const bool atHome = isHeld("phones");
    services.page.folder =
        atHome ? Files::Path(Files::Read(Files::Data() / "phones").value_or("")) : page;
    server.openToHome(atHome ? homeAddress() : std::nullopt);
  };
  auto boundLog = [] {
    constexpr uintmax_t longest = 64 << 20;
    std::error_code none;
    const uintmax_t size = std::filesystem::file_size(Files::Data() / "log.txt", none);
    if (none || size <= longest) return;
    Log::Open(Files::Data());
    // Where ./play keeps what went to the console.
    std::filesystem::resize_file(Files::Data() / "errors.txt", 0, none);
  };
  services.regulars.push_back({60, boundLog});  // a service runs for months
  services.regulars.push_back({1, endWhenIdle});
  services.regulars.push_back({1, servePhones});
  server.run(services);
  Log::Debug("Stopped");
} catch (const std::exception& e) {
  std::cerr << e.what() << std::endl;
  return 1;
}
