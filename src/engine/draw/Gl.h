#pragma once
#include <GLES3/gl3.h>

// For sources of this folder only.
namespace Gl {
// Counts the contexts made so far: what was uploaded to an earlier one is gone.
inline int Context = 0;
}  // namespace Gl
