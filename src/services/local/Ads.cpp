/*
 * Plays an ad network without a network: load puts a unit into a set after a timer, and show takes
 * it out and puts up the Advertisement card, whose two callbacks become rewarded and hidden.
 * Results are reported in a later frame or timer, not inside the call, and the lambdas share
 * ownership of the object so that it still exists then.
 */
#include "services/Ads.h"

#include <set>

#include "base/Digest.h"
#include "engine/scene/App.h"
#include "engine/scene/Timer.h"
#include "engine/system/Device.h"
#include "services/local/Advertisement.h"

namespace {

constexpr int noConnection = -1009, notReady = -24;

class LocalAds : public Ads, public std::enable_shared_from_this<LocalAds> {
 public:
  void start(const std::string&) override {
    nextFrame([me = shared_from_this()] { me->started(); });
  }
  void consent(bool) override {}

  void load(const std::string& unit) override {
    Timer::After(nullptr, 1, [me = shared_from_this(), unit] {
      // The connection counts at the moment the timer fires, not when load was called.
      if (!Device::Online) return me->loadFailed(unit, noConnection);
      me->_ready.insert(unit);
      me->loaded(unit);
    });
  }
  bool ready(Kind, const std::string& unit) override { return _ready.contains(unit); }

  void show(const std::string& unit, const std::string&) override {
    nextFrame([me = shared_from_this(), unit] {
      // erase checks for the unit and uses it up in one step, so one load is good for one show; a
      // second show without a new load ends here.
      if (!me->_ready.erase(unit)) return me->displayFailed(unit, notReady);
      Advertisement::Show([me, unit] { me->rewarded(unit); }, [me, unit] { me->hidden(unit); });
      me->displayed(unit);
    });
  }

  void advertisingId(
      std::function<void(const std::string&, bool, const std::string&)> answer) override {
    nextFrame([answer] { answer(Digest::Md5("advertising" + Device::Id()), false, ""); });
  }

 private:
  std::set<std::string> _ready;
};

}  // namespace

std::shared_ptr<Ads> Ads::Local() { return std::make_shared<LocalAds>(); }
