#pragma once
#include <filesystem>
#include <string_view>

#include "base/Value.h"

namespace backend {
struct World;

// The files of backend/data, and the people who exist from the start.
namespace Samples {
// Computer players. Matches take opponents from here.
constexpr int64_t FirstInhabitant = 300, LastInhabitant = 399;
constexpr bool IsInhabitant(int64_t user) {
  return user >= FirstInhabitant && user <= LastInhabitant;
}

// Whether this club has been there from the start. The others were founded by people.
bool HasMade(int64_t club);

std::filesystem::path Folder();
Value Read(std::string_view file);            // throws when it is missing or not JSON
void MakePlayer(World& world, int64_t user);  // with what newPlayer.json gives everybody
void MakePeople(World& world);                // unless they are there already
void MakeClubs(World& world);                 // of inhabitants, unless there are clubs already
void MoveInhabitants(World& world);           // up and down, to the trophies that they have today
}  // namespace Samples
}  // namespace backend
