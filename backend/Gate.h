#pragma once
#include <functional>
#include <string>
#include <unordered_map>

#include "backend/Accounts.h"
#include "backend/Form.h"
#include "backend/Pace.h"

namespace backend {
struct World;
struct Reply;

// What reaches index.php and authPE.php: signature, session and fields are checked before anything happens, and rows
// and reply of one request are written together.
class Gate {
 public:
  explicit Gate(World& world) : _world(world), _accounts(world) {}

  struct Answer {
    std::string text;                 // JSON; empty when somebody sends too much
    std::function<void()> delivered;  // to be called once it has been sent; may be empty
  };
  Answer command(const Form& form);
  Answer signIn(const Form& form);

 private:
  Map carryOut(int64_t user, const Map& fields, const std::string& file, Reply& reply);
  void keepEvents(int64_t user, const Map& fields);

  World& _world;
  Accounts _accounts;
  std::unordered_map<int64_t, Pace> _paces;  // by player; 0 for all who are not signed in
};
}  // namespace backend
