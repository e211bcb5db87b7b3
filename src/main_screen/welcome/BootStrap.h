#pragma once
#include <deque>
#include <functional>
#include <vector>

#include "base/Event.h"
#include "base/Global.h"
#include "data/rows/Held.h"
#include "server/start/Config.h"

class SharedLoading;

// Brings the app from its launch to its first screen, once per launch. Operations run in six
// layers: those of one layer together, the next layer when all have ended. The last layer goes on
// in the background while the first screen opens.
class BootStrap {
 public:
  using InternetRequirement = Config::Internet;
  using AuthorityState = Config::AuthorityState;
  enum class Operation {
    ServerAuthorityAuth,
    DeviceAuthorityAuth,
    GetTypes,
    Localization,
    CloudLoad,
    GetMe,
    SubmitLeaderBoards,
    IAPInitialize,
    Notifications,
    SoundInit,
    VideoAds,
    KeyTracker,
    RunParameters,
    LogSession,
    Halt,  // never ends: put into a layer to look at a start half-way
    AssetBundles,
    ErrorReporting,
    TypeSettings,
    AttributionInit,
    NotifConsent,
    EventSync,
    ReferralCheck,
    LogAdvertisingId,
    ClearCache
  };

  static inline Global<Event<>> OnBegin;  // before the first layer
  // Whenever a layer is about to start, the first included.
  static inline Global<Event<>> OnLayerComplete;
  static inline Global<Event<>> OnComplete;  // after the last operation of all
  static inline Global<Event<const std::vector<Operation>&>> OnOperationsChanged;
  static inline Global<bool> Complete{false};
  static inline Global<Held<BootStrap>> Singleton;

  static void Run(std::function<void()> ready);  // ready enters the first screen

  int layerCount() const { return int(_layers.size()); }  // not yet started
  const std::vector<Operation>& activeOperations() const { return _activeOperations; }

 private:
  using Layer = std::vector<Operation>;

  void getStarted();
  void doNext();
  void doOperation(Operation operation, const std::function<void()>& ended);

  std::deque<Layer> _layers;
  int _unfinished = 0;  // layers
  std::vector<Operation> _activeOperations;
  std::function<void()> _ready;
  Ref<SharedLoading> _loading;
};
