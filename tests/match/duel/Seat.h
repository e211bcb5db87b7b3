#pragma once
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>

#include <optional>
#include <set>

#include "match/duel/Link.h"
#include "match/duel/Wire.h"

// A device's process, as the referee sees it.
class Seat {
 public:
  explicit Seat(Random& random) : link(random) {
    int ends[2];
    socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends);
    fcntl(ends[1], F_SETFD, 0);
    setenv(Wire::Variable, std::to_string(ends[1]).c_str(), 1);
    const char* arguments[] = {"device", "--gtest_filter=Duel.DISABLED_Device",
                               "--gtest_also_run_disabled_tests", "--gtest_brief=1", nullptr};
    posix_spawn(&_process, "/proc/self/exe", nullptr, nullptr, const_cast<char**>(arguments),
                environ);
    close(ends[1]);
    wire.emplace(ends[0]);
  }
  ~Seat() {
    wire.reset();
    waitpid(_process, nullptr, 0);
  }

  std::optional<Wire> wire;
  Link link;
  Value report;         // the last one
  double launchAt = 1;  // 0: it runs
  Value wish;           // see DuelDevice::followWish
  double safeUntil = 0;
  double longestAbsence = 0;  // that was planned for it
  std::set<std::string> endedTurns;
  std::string verdict;    // what the results say in large letters
  bool hasEnded = false;  // the results lead back to the main screen by themselves

  bool is(std::string_view phase) const { return !launchAt && report["phase"].text() == phase; }

 private:
  pid_t _process = 0;
};
