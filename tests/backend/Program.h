#pragma once
#include <sys/types.h>

#include <filesystem>
#include <string>

// The real game server on a data folder, as a process of its own.
class Program {
 public:
  explicit Program(const std::filesystem::path& data);
  Program(const Program&) = delete;
  ~Program();

  void awaitReady();
  int end(int signal);  // what waitpid() says

  pid_t id = 0;
  std::string ready;  // the line that it prints

 private:
  int _output = -1;
};
