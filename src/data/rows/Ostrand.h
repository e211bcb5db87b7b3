#pragma once
#include "data/Forward.h"

namespace Tarnwell::Ostrand {

// The authorities, each made when it is first asked for.
class Ostrand {
 public:
  enum class AuthorityType { Server, Device };

  static OstrandAuthority& GetAuthority(AuthorityType type);
  static bool UsesAuthority(AuthorityType type);  // whether it has been made

  // The game passes on the engine's notices: what waits to be written is written at once.
  static void Paused();
  static void Quitting();
};

}  // namespace Tarnwell::Ostrand

using Tarnwell::Ostrand::Ostrand;
