#pragma once
#include <functional>

#include "data/Forward.h"
#include "data/rows/Held.h"

// Not built yet.
class ModalFriends {
 public:
  enum class Mode { Select };
  static void Make(Mode, std::function<void(Held<User>)> chosen) { chosen(nullptr); }
};
