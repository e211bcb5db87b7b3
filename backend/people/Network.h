#pragma once

#include <optional>
#include <string>
#include <vector>

namespace backend {
struct World;

// The social network as the server sees it. It is the local one: all who sign in there have the
// same sample friends, and each of those plays as one of the inhabitants.
namespace Network {
bool Knows(World& world, int64_t user);                   // he has signed in with it
int64_t PlayerOf(World& world, std::string_view person);  // 0: none
std::optional<std::string> PersonOf(int64_t inhabitant);
std::vector<int64_t> FriendsOf(World& world, int64_t user);
// None when that is no gift request.
std::optional<std::string> SenderOfGift(std::string_view request);
}  // namespace Network
}  // namespace backend
