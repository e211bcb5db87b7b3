#pragma once
#include <cstdint>

namespace backend {
struct World;

// When players were last heard of: column "last_request" of their row. Two minutes without a
// request and they are away.
namespace Presence {
void Seen(World& world, int64_t user);
// Lets about a quarter of the computer players come and go; to be called once a minute.
void MoveInhabitants(World& world);
}  // namespace Presence
}  // namespace backend
