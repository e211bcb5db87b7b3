#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/Value.h"

// The known text most like the one that was looked for, to help whoever misspelt it.
std::string nearestTo(std::string_view wanted, const std::vector<std::string>& known);
std::string nearestTo(std::string_view wanted, const Map& known);  // among its names
