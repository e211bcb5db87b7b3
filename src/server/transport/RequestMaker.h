#pragma once
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "base/Global.h"
#include "base/Value.h"

struct WebReply;

// Carries forms to the game server.
class RequestMaker {
 public:
  using Files = std::vector<std::pair<std::string, std::string>>;  // name and bytes
  using Done = std::function<void(const WebReply& reply)>;
  static constexpr float Patience = 15;  // seconds without an answer are a failure

  // Calls one of both back, once, in a later frame. The server carries out one form of an id, and
  // answers all.
  static void Request(const std::string& url, const Map& form, const Files& files,
                      const std::string& id,
                      std::function<void(const std::string& answer)> answered,
                      std::function<void()> failed);
  static bool UnderWay();  // whether any form still waits for either

  // When set, it carries the forms in the network's place.
  static inline Global<std::function<void(const std::string& url, const Map& form,
                                          const Files& files, const std::string& id, Done done)>>
      Carrier;
};
