/*
 * Turns the exception being handled into a log line with its message and place, and holds back
 * repeats within a clock minute.
 */
#include "base/Event.h"

#include <boost/core/demangle.hpp>
#include <set>

#include "base/Clock.h"
#include "base/Global.h"
#include "base/Log.h"

static bool isNews(const std::string& text) {
  static Global<std::set<std::string>> told;  // in this minute
  static Global<int> minute;
  const int now = int(Clock::App().real / 60);
  if (std::exchange(*minute, now) != now) told->clear();
  return told->insert(text).second;
}

void logCaught(Object* whose) {
  std::string place;
  if (whose) place = " in " + boost::core::demangle(typeid(*whose).name()) + whose->whereabouts();
  std::string problem = "Unknown exception";
  try {
    // Rethrown only to learn its type, so call this from inside a catch block; elsewhere the
    // program would end.
    throw;
  } catch (const std::exception& exception) {
    problem = exception.what();
  } catch (...) {
  }
  if (isNews(problem + place)) Log::Exception(problem + place);
}
