#pragma once
#include <memory>
#include <string>

#include "base/Global.h"
#include "base/Value.h"

// The page that hosts the game in a browser. It answers by calling operations of
// PublishingReceiver.
class WebPage {
 public:
  static std::shared_ptr<WebPage> Local();  // a portal that asks the player what it should answer
  static inline Global<std::string> OpenedAt{"https://portal.example/pellorin?kongregate=1"};
  // The portal's own page with the game, which players open.
  static inline Global<std::string> Portal{"https://portal.example/pellorin"};
  virtual ~WebPage() = default;

  virtual std::string address() const = 0;
  virtual void call(const std::string& function, const List& arguments = {}) = 0;
};
