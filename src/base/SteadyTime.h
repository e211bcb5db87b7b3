#pragma once

// Seconds since some moment. They go on while the device sleeps, and whatever happens to its clock.
double steadyTime();
