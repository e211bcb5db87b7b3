#include "base/SteadyTime.h"

#include "Browser.h"

double steadyTime() { return webSteadyTime(); }
