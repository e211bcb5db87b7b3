// Tests, and the programs that they start, know nothing of this machine's language and time zone.
#include <cstdlib>

[[maybe_unused]] static const bool hasNoRegion = [] {
  for (const char* name : {"LANG", "LC_ALL"}) setenv(name, "C.UTF-8", 1);
  unsetenv("LANGUAGE");
  setenv("TZ", "UTC0", 1);
  tzset();
  return true;
}();
