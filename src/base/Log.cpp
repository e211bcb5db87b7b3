/*
 * Writes each line with its time to stderr, to the log file or to both, and queues it for
 * Deliver() while there is room. write() does this under one lock, so threads may log at the same
 * time. Deliver() hands the queued lines to Added on the thread that calls it. Lines logged before
 * Open() miss the file.
 */
#include "base/Log.h"

#include <array>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <mutex>
#include <vector>

namespace fs = std::filesystem;

namespace {
struct Line {
  std::string text, stack;
  Log::Level level;
};

struct Output {
  std::mutex lock;
  std::FILE* file = nullptr;
  std::vector<Line> waiting;
};

// Never destroyed, because threads may still log while the process ends.
Output& output() {
  static Output& output = *new Output;
  return output;
}

// Lines that nobody collects are forgotten beyond this.
constexpr size_t MostWaiting = 1000;

// Set while Deliver() hands out lines on this thread: what is logged meanwhile is written but not
// queued, or it could cause another line at each delivery.
thread_local bool delivering = false;

std::string timeOfDay() {
  using namespace std::chrono;
  auto now = system_clock::now();
  time_t seconds = system_clock::to_time_t(now);
  tm local{};
  localtime_r(&seconds, &local);
  char text[32];
  int milliseconds =
      int(duration_cast<std::chrono::milliseconds>(now.time_since_epoch()).count() % 1000);
  std::snprintf(text, sizeof text, "%02d:%02d:%02d.%03d", local.tm_hour, local.tm_min, local.tm_sec,
                milliseconds);
  return text;
}

void write(Log::Level level, std::string_view text, std::string stack) {
  static constexpr std::array names{"", "Warning: ", "Error: ", "Exception: "};
  // The level's number picks the name, so the two orders must match.
  std::string line = timeOfDay() + " " + names[size_t(level)];
  line.append(text).append("\n");
  if (!stack.empty()) line += stack;

  Output& out = output();
  std::lock_guard hold(out.lock);
  const bool isForTheFile = level == Log::Level::Debug && out.file;
  if (!isForTheFile) std::fwrite(line.data(), 1, line.size(), stderr);
  if (out.file) {
    std::fwrite(line.data(), 1, line.size(), out.file);
    // Flushed per line, so that a crash does not lose what was logged.
    std::fflush(out.file);
  }
  if (!delivering && out.waiting.size() < MostWaiting) {
    out.waiting.push_back({std::string(text), std::move(stack), level});
  }
}
}  // namespace

void Log::Debug(std::string_view text) { write(Level::Debug, text, {}); }
void Log::Warning(std::string_view text) { write(Level::Warning, text, {}); }
void Log::Error(std::string_view text) { write(Level::Error, text, StackTrace()); }
void Log::Exception(std::string_view text) { write(Level::Exception, text, ThrownStackTrace()); }

void Log::Open(const fs::path& folder) {
  std::error_code ignored;
  fs::create_directories(folder, ignored);
  Output& out = output();
  std::lock_guard hold(out.lock);
  if (out.file) std::fclose(out.file);
  // The older log moves first; otherwise log.txt would overwrite it as log.1.txt.
  fs::rename(folder / "log.1.txt", folder / "log.2.txt", ignored);
  fs::rename(folder / "log.txt", folder / "log.1.txt", ignored);
  out.file = std::fopen((folder / "log.txt").c_str(), "w");
}

void Log::Deliver() {
  std::vector<Line> lines;
  {
    // Swapped out under the lock but handed on without it, because code behind Added that logs
    // needs the same lock.
    std::lock_guard hold(output().lock);
    lines.swap(output().waiting);
  }
  delivering = true;
  for (auto& line : lines) Added(line.text, line.stack, line.level);
  delivering = false;
}
