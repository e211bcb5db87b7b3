/*
 * Runs a child process with its standard output on a pipe, and collects its status once: `id`
 * becomes 0 at that moment, so that later calls neither signal nor wait for a process number that
 * may belong to another.
 */
#include "support/Program.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <stdexcept>
#include <utility>

Program::Program(const std::string& name, std::vector<std::string> arguments) {
  const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / name;
  std::vector<char*> words{const_cast<char*>(program.c_str())};
  for (std::string& argument : arguments) words.push_back(argument.data());
  words.push_back(nullptr);
  int output[2];
  if (pipe(output)) throw std::runtime_error("No pipe");
  id = fork();
  if (!id) {
    dup2(output[1], STDOUT_FILENO);
    close(output[0]);
    execv(program.c_str(), words.data());
    _exit(127);
  }
  // With this end left open here, awaitReady() would never see the end of the output if the child
  // died before its first line.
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

bool Program::runs() {
  if (id && waitpid(id, &status, WNOHANG) == id) id = 0;
  return id;
}

int Program::end(int signal) {
  if (!id) return status;
  kill(id, signal);
  waitpid(std::exchange(id, 0), &status, 0);
  return status;
}
