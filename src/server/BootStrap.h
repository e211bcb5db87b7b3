#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <vector>

#include "data/Held.h"
#include "engine/scene/Event.h"
#include "engine/values/Global.h"

class SharedLoading;

// Brings the app from its launch to its first screen, once per launch. Operations run in six layers: those of one layer
// together, the next layer when all have ended. The last layer goes on in the background while the first screen opens.
class BootStrap : public std::enable_shared_from_this<BootStrap> {
 public:
  enum class InternetRequirement { Optional, Required };
  enum class AuthorityState { Disabled, Optional, Required };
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
    SoundInit,  // never used
    VideoAds,
    KeyTracker,
    RunParameters,
    LogSession,
    Halt,  // never ends: for stopping a start by hand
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

  static inline Global<Event<>> OnBegin;          // before the first layer
  static inline Global<Event<>> OnLayerComplete;  // whenever a layer is about to start, the first included
  static inline Global<Event<>> OnComplete;       // after the last operation of all
  static inline Global<Event<const std::vector<Operation>&>> OnOperationsChanged;
  static inline Global<bool> Complete{false};
  static inline Global<Held<BootStrap>> Singleton;

  // Starts it; ready enters the first screen.
  static void Run(std::function<void()> ready);

  int layerCount() const { return int(_layers.size()); }  // not yet started
  const std::vector<Operation>& activeOperations() const { return _activeOperations; }

 private:
  class Layer;

  std::deque<Held<Layer>> _layers;
  std::vector<Operation> _activeOperations;
  std::function<void()> _ready;
};
