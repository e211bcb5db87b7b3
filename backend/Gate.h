#pragma once
#include <string>
#include <unordered_map>

#include "backend/Accounts.h"
#include "backend/Form.h"
#include "backend/Pace.h"

namespace backend {
struct World;
struct Call;
struct Command;
struct Reply;

// What reaches index.php and authPE.php: signature, session and fields are checked before anything
// happens, and rows and reply of one request are written together.
class Gate {
 public:
  explicit Gate(World& world) : _world(world), _accounts(world) {}

  // The reply as JSON; empty when somebody sends too much.
  std::string command(const Form& form);
  std::string signIn(const Form& form);

 private:
  bool mayAsk(const std::string& address) const;
  Map carryOut(int64_t user, const Form& form, Reply& reply);
  // The command's code. All of its changes are written, or none.
  int attempt(const Command& command, Call& call);
  bool recallTruth(Call& call);
  void keepEvents(int64_t user, const Map& fields);

  World& _world;
  Accounts _accounts;
  std::unordered_map<int64_t, Pace> _paces;  // by player
};
}  // namespace backend
