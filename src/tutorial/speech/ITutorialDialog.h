#pragma once
#include <functional>
#include <string>

// A box in which somebody speaks, one line at a time.
class ITutorialDialog {
 public:
  enum class EndingMode { None, Duration, WaitForTap };

  virtual ~ITutorialDialog() = default;
  // The callback runs once, in the frame after the whole line is shown; never for a line that
  // another replaces.
  virtual void play(const std::string& speaker, const std::string& text, EndingMode endingMode,
                    float duration, std::function<void()> callback) = 0;
  virtual void tapCame() = 0;  // the line stays, but asks for none any more
  virtual void clear() = 0;    // it slides out and goes
};
