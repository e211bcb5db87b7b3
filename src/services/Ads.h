#pragma once
#include <functional>
#include <memory>
#include <string>

#include "base/Event.h"

// Advertisements. One that is watched to its end raises displayed, rewarded, hidden; one that is
// closed early lacks rewarded.
class Ads {
 public:
  enum class Kind { Rewarded, Interstitial };

  Event<> started;
  Event<const std::string& /*unit*/> loaded, displayed, clicked, rewarded, hidden;
  Event<const std::string& /*unit*/, int /*code*/> loadFailed, displayFailed;

  static std::shared_ptr<Ads> Local();
  virtual ~Ads() = default;

  virtual void start(const std::string& key) = 0;
  virtual void consent(bool targeted) = 0;
  virtual void load(const std::string& unit) = 0;
  virtual bool ready(Kind kind, const std::string& unit) = 0;
  virtual void show(const std::string& unit, const std::string& placement) = 0;
  virtual void advertisingId(
      std::function<void(const std::string& id, bool limited, const std::string& error)>
          answer) = 0;
};
