/*
 * Draws repeatable numbers from a Mersenne Twister and unguessable bytes from OpenSSL; the latter
 * also give a new source its start unless Repeat has set one.
 */
#include "base/Random.h"

#include <openssl/rand.h>

#include <atomic>
#include <cstring>
#include <stdexcept>

// Where the next source starts when chance is to repeat, else 0.
static std::atomic<uint64_t> nextStart = 0;

static uint64_t anyStart() {
  if (nextStart) return nextStart++;
  uint64_t start;
  std::memcpy(&start, Random::Secure(sizeof start).data(), sizeof start);
  return start;
}

Random::Random() : Random(anyStart()) {}

int Random::whole(int from, int below) {
  if (below <= from) return from;
  auto range = uint64_t(int64_t(below) - from);
  // The upper half of the product is the offset: with a range of 6, a draw of 2^31 gives 3. The
  // 64-bit steps keep a range wider than an int from overflowing.
  return int(from + int64_t((bits() >> 32) * range >> 32));
}

double Random::real(double from, double to) {
  // 53 bits are what a double holds exactly, so the factor stays below 1.
  return from + double(bits() >> 11) * 0x1p-53 * (to - from);
}

Random& Random::App() {
  static Random& app = *new Random;
  return app;
}

void Random::Repeat(uint64_t start) {
  App().seed(start);
  nextStart = start + 1;
}

std::string Random::Secure(size_t count) {
  std::string bytes(count, '\0');
  if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), int(count)) != 1) {
    throw std::runtime_error("The system gives no random bytes");
  }
  return bytes;
}
