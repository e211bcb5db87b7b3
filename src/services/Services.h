#pragma once
#include <memory>
#include <utility>

#include "base/Global.h"

// The outside world: stores, advertisements, push messages and the like, each behind an interface
// of its own. Answers come on the main thread, never inside the call, exactly once. Reports that
// only inform have no answer.
//
//   Services::Get<Store>().buy("4");
//
// Without another one it is the local version, which asks the player what should happen and keeps
// its state in the data folder.
class Services {
 public:
  template <class Service>
  static Service& Get() {
    auto& used = Used<Service>.get();
    if (!used) used = Service::Local();
    return *used;
  }
  template <class Service>
  static void Use(std::shared_ptr<Service> service) {
    Used<Service> = std::move(service);
  }

  // What this device has nothing of, the game doesn't offer: Services::Lack<Push>().
  template <class... Service>
  static void Lack() {
    ((Lacking<Service> = true), ...);
  }
  template <class Service>
  static bool Has() {
    return !Lacking<Service>.get();
  }

 private:
  template <class Service>
  static inline Global<std::shared_ptr<Service>> Used;
  template <class Service>
  static inline Global<bool> Lacking{false};
};
