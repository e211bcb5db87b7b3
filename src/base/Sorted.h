#pragma once
#include <algorithm>
#include <utility>
#include <vector>

// The list in order, equal elements in the order they had. Unlike the standard sorts it survives a
// comparison that contradicts itself: the order is then anyone's guess, but no element is lost.
template <class T, class Before>
std::vector<T> sorted(std::vector<T> list, Before before) {
  std::vector<T> merged;
  merged.reserve(list.size());
  for (size_t run = 1; run < list.size(); run *= 2) {
    for (size_t from = 0; from < list.size(); from += 2 * run) {
      size_t left = from, middle = std::min(from + run, list.size());
      size_t right = middle, end = std::min(from + 2 * run, list.size());
      while (left < middle || right < end) {
        bool takesRight = left == middle || (right < end && before(list[right], list[left]));
        merged.push_back(std::move(list[takesRight ? right++ : left++]));
      }
    }
    list.swap(merged);
    merged.clear();
  }
  return list;
}
