#pragma once
#include "base/Files.h"

// Where the running test leaves something for whoever wants to look: leftIn("pictures") is
// build/pictures/release/TEST, say. Others run at the same time, also those of another build.
Files::Path leftIn(const std::string& folder);
