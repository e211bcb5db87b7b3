/*
 * Hashes number pairs and texts with a secret drawn once per run, so a hash means nothing to
 * another run and must not be stored or sent. Texts are mixed in eight bytes at a time.
 */
#include "base/SecretHash.h"

#include <array>

#include "base/Random.h"

// Both halves of a long product depend on every bit of both factors.
static uint64_t mixInSecret(uint64_t a, uint64_t b) {
  static const auto secret = [] {
    std::array<uint64_t, 2> drawn;
    Random::Secure(sizeof drawn).copy(reinterpret_cast<char*>(drawn.data()), sizeof drawn);
    return drawn;
  }();
  __uint128_t product = __uint128_t(a ^ secret[0]) * (b ^ secret[1]);
  return uint64_t(product) ^ uint64_t(product >> 64);
}

uint64_t secretHash(uint64_t first, uint64_t second) {
  return mixInSecret(mixInSecret(first, second), 0);
}

uint64_t secretHash(std::string_view text) {
  // The last piece is filled up with zeros, so the length goes in too: otherwise "a" and "a" with
  // a zero byte behind it would hash alike.
  uint64_t mixed = text.size();
  for (size_t at = 0; at < text.size(); at += 8) {
    uint64_t eight = 0;
    text.copy(reinterpret_cast<char*>(&eight), 8, at);
    mixed = mixInSecret(eight, mixed);
  }
  return mixInSecret(mixed, 0);
}
