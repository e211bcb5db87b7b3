/*
 * Starts the backend beside the test executable as a child process, reads its first line of output
 * through a pipe, and ends it by signal, at the latest in the destructor.
 */
#include "tests/backend/Program.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <stdexcept>
#include <utility>

Program::Program(const std::filesystem::path& data) {
  auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "backend";
  int output[2];
  if (pipe(output)) throw std::runtime_error("No pipe");
  id = fork();
  if (!id) {
    dup2(output[1], STDOUT_FILENO);
    close(output[0]);
    execl(program.c_str(), program.c_str(), "--data", data.c_str(), nullptr);
    _exit(127);
  }
  close(output[1]);
  _output = output[0];
}

Program::~Program() {
  end(SIGKILL);
  close(_output);
}

void Program::awaitReady() {
  for (char c; read(_output, &c, 1) == 1 && c != '\n';) ready += c;
}

int Program::end(int signal) {
  int status = 0;
  if (!id) return status;
  kill(id, signal);
  // The id is zeroed, so a second end() neither signals nor awaits a process already reaped.
  waitpid(std::exchange(id, 0), &status, 0);
  return status;
}
