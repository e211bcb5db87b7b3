#pragma once
#include <cstdint>
#include <string_view>

// For tables whose keys come from outside. Whoever could foresee their places could choose
// thousands that all want the same one, so every run of the program hashes in its own way.
uint64_t secretHash(uint64_t first, uint64_t second);
uint64_t secretHash(std::string_view text);
