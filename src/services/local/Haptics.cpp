/*
 * Ignores every request for haptics, so callers need no check.
 */
#include "services/Haptics.h"

namespace {

class NoHaptics : public Haptics {
 public:
  void play(Type) override {}
};

}  // namespace

std::shared_ptr<Haptics> Haptics::Local() { return std::make_shared<NoHaptics>(); }
