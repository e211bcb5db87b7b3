#pragma once
#include <filesystem>
#include <string>
#include <string_view>

#include "base/Event.h"
#include "base/Global.h"

// Lines for log.txt, and for the console, which gets no Debug ones beside it. Any thread may call
// all but Deliver. Never log tokens, keys, passwords or what players write to each other.
class Log {
 public:
  enum class Level { Debug, Warning, Error, Exception };

  static void Debug(std::string_view text);
  static void Warning(std::string_view text);
  static void Error(std::string_view text);
  // For what a step has thrown: called inside `catch`, it adds the calls that led to the throw.
  static void Exception(std::string_view text);

  // Begins log.txt in this folder; the files of the two runs before are
  // kept as log.1.txt and log.2.txt.
  static void Open(const std::filesystem::path& folder);

  // Hears every line on the main thread, once per frame. The stack is given for errors and
  // exceptions. A line that is written while this runs is logged but not heard, so a failing error
  // report cannot feed itself.
  static inline Global<Event<const std::string& /*text*/, const std::string& /*stack*/, Level>>
      Added;
  // Raises Added for the new lines. The app calls it in every frame.
  static void Deliver();

  // The calls that are running now, one per line, the innermost first.
  static std::string StackTrace();
  // The same for the place that threw the exception being handled.
  static std::string ThrownStackTrace();
};
