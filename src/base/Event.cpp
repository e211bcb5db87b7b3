#include "base/Event.h"

#include <boost/core/demangle.hpp>

#include "base/Log.h"

void logCaught(Object* whose) {
  std::string place;
  if (whose) place = " in " + boost::core::demangle(typeid(*whose).name()) + whose->whereabouts();
  try {
    throw;
  } catch (const std::exception& exception) {
    Log::Exception(exception.what() + place);
  } catch (...) {
    Log::Exception("Unknown exception" + place);
  }
}
