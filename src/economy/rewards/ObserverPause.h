#pragma once
#include "base/Value.h"

// Keeps the main screen from presenting rewards of its own accord, until what it answers is called;
// only the first call counts. On other screens there is nothing to keep.
Action pauseObservers();
