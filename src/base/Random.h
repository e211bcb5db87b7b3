#pragma once
#include <cstdint>
#include <random>
#include <string>
#include <utility>

// A source of chance. One source serves one thread; each search that runs on a thread owns its own.
class Random {
 public:
  Random();  // starts anywhere
  explicit Random(uint64_t start) { seed(start); }

  int whole(int from, int below);  // without the upper end; an empty range gives `from`
  double real(double from, double to);
  uint64_t bits() { return _source(); }
  void shuffle(auto& list) {
    for (size_t left = list.size(); left > 1; --left)
      std::swap(list[left - 1], list[size_t(whole(0, int(left)))]);
  }
  void seed(uint64_t start) { _source.seed(start); }

  // The one that the main thread shares.
  static Random& App();
  // From now on App and every new source repeat what they gave after the
  // same call before: for tests.
  static void Repeat(uint64_t start);
  // Bytes that nobody can guess.
  static std::string Secure(size_t count);

 private:
  std::mt19937_64 _source;
};
