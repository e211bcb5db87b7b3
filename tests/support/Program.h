#pragma once
#include <sys/types.h>

#include <filesystem>
#include <string>
#include <vector>

// A process of its own. Its program was built beside the tests, or is named with its whole path.
class Program {
 public:
  Program(const std::string& name, std::vector<std::string> arguments);
  // The game server.
  explicit Program(const std::filesystem::path& data) : Program("backend", {"--data", data}) {}
  Program(const Program&) = delete;
  ~Program();

  void awaitReady();
  bool runs();          // false once it has ended; then `status` is what waitpid() says
  int end(int signal);  // the status

  pid_t id = 0;
  int status = 0;
  std::string ready;  // the line that it prints

 private:
  int _output = -1;
};
