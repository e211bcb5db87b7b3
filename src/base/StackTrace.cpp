#include <cxxabi.h>
#include <dlfcn.h>

#include <boost/stacktrace.hpp>
#include <exception>

#include "base/Log.h"

using Calls = boost::stacktrace::stacktrace;

static constexpr size_t MostCalls = 40;
// The calls that led to the last throw on this thread.
static thread_local Calls thrown(0, 0);

static std::string toText(const Calls& calls) {
  std::string text;
  for (auto& call : calls) {
    std::string name = call.name();
    text += "  " + (name.empty() ? "?" : name) + "\n";
  }
  return text;
}

std::string Log::StackTrace() { return toText(Calls(1, MostCalls)); }

std::string Log::ThrownStackTrace() {
  return std::current_exception() && !thrown.empty() ? toText(thrown) : toText(Calls(1, MostCalls));
}

#ifdef __GLIBC__
// Every throw of the program comes through here, because the stack is gone
// when the exception is caught.
void __cxxabiv1::__cxa_throw(void* exception, std::type_info* type, void (*destroy)(void*)) {
  using Throw = void (*)(void*, std::type_info*, void (*)(void*));
  static const Throw next = reinterpret_cast<Throw>(dlsym(RTLD_NEXT, "__cxa_throw"));
  thrown = Calls(1, MostCalls);
  next(exception, type, destroy);
  std::terminate();
}
#endif
