/*
 * Writes what an attribution service would be told to the debug log. Its one state is whether
 * start has run: before that id() is "", afterwards a digest of the device's id that is the same
 * each time.
 */
#include "services/Attribution.h"

#include "base/Digest.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "engine/scene/App.h"
#include "engine/system/Device.h"

namespace {

class LocalAttribution : public Attribution {
 public:
  void start(const std::string&, const std::string& environment, Callbacks callbacks) override {
    Log::Debug("Attribution: started for " + environment);
    _started = true;
    nextFrame([callbacks] {
      // A caller may leave this callback empty, and calling an empty std::function throws.
      if (callbacks.sessionTracked) callbacks.sessionTracked();
    });
  }
  std::string id() override { return _started ? Digest::Md5("attribution" + Device::Id()) : ""; }
  void event(const std::string& token) override { Log::Debug("Attribution: event " + token); }
  void revenue(const std::string& token, double amount, const std::string& currency,
               const std::string&) override {
    Log::Debug("Attribution: event " + token + " with " + Numbers::Fixed(amount, 2) + " " +
               currency);
  }

 private:
  bool _started = false;
};

}  // namespace

std::shared_ptr<Attribution> Attribution::Local() { return std::make_shared<LocalAttribution>(); }
