#pragma once
#include <cstdint>

namespace backend {
class Rows;

// What two players are to each other. Known are friends and members of the same club.
enum class Bond { Blocked, Strangers, Known };
Bond bondBetween(Rows& rows, int64_t user, int64_t other);
}  // namespace backend
