#include "backend/people/Presence.h"

#include "backend/World.h"
#include "backend/store/Samples.h"

namespace backend {
void Presence::Seen(World& world, int64_t user) {
  constexpr int64_t often = 30;  // seconds between two writes
  world.database.run(
      R"(UPDATE rows SET columns = json_set(columns, '$.last_request', ?1)
         WHERE object = 'user' AND id = ?2 AND rowSet = 'users' AND key = ''
         AND coalesce(json_extract(columns, '$.last_request'), 0) < ?1 - ?3)",
      {World::Now(), user, often});
}

void Presence::MoveInhabitants(World& world) {
  constexpr int64_t stay = 20 * 60, shifts = 4;
  Transaction transaction(world.database);
  for (int64_t user = Samples::FirstInhabitant; user <= Samples::LastInhabitant; ++user) {
    int64_t shift = (World::Now() + user * 97) / stay;  // not all of them change at the same moment
    if ((shift + user) % shifts == 0) Seen(world, user);
  }
  transaction.keep();
}
}  // namespace backend
