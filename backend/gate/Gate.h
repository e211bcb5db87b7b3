#pragma once
#include <string>

#include "backend/gate/Accounts.h"
#include "backend/wire/Form.h"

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

  int64_t sender(const Form& form);  // 0 when he is not signed in

  // The reply as JSON.
  std::string command(const Form& form);
  std::string signIn(const Form& form);

 private:
  void carryOutAll(int64_t user, const List& members, const std::string& address, Reply& reply);
  void carryOut(int64_t user, const Form& form, Reply& reply);
  // The command's code. All of its changes are written, or none.
  int attempt(const Command& command, Call& call);
  bool recallTruth(Call& call);
  void keepEvents(int64_t user, const Map& fields);

  World& _world;
  Accounts _accounts;
};
}  // namespace backend
