#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "base/Value.h"
#include "server/transport/RequestMaker.h"

// The game server of a Stage: answers by command, in the next frame, and keeps what it was sent.
class FakeServer {
 public:
  using Answer = std::function<Value(const Map& fields)>;
  struct Form {
    std::string command;  // "Batch" for several together, "" for a sign-in
    Map fields;
    std::string url;
    RequestMaker::Files files;
  };

  FakeServer();
  FakeServer(const FakeServer&) = delete;

  // From now on. What has no answer of its own gets {"code": 1}; a text is sent as it stands.
  void answer(const std::string& command, Answer reply) { _answers[command] = std::move(reply); }
  void answer(const std::string& command, Value reply) {
    answer(command, [reply](const Map&) { return reply; });
  }
  Answer answerTo(const std::string& command) const { return _answers.at(command); }
  int failures = 0;     // so many of the next forms find no connection
  bool silent = false;  // nothing that comes now is ever answered

  std::vector<Form> forms;
  std::vector<std::string> commands() const;  // also those that came together, in order
  // The fields of the last one; throws when there is none.
  const Map& sent(const std::string& command) const;

 private:
  std::string reply(const Form& form) const;
  Value reply(const std::string& command, const Map& fields) const;

  std::map<std::string, Answer> _answers;
  std::vector<std::pair<std::string, Map>> _commands;
};
