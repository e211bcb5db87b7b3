#pragma once
#include <memory>
#include <string>

#include "base/Value.h"

// The page that hosts the game in a browser. It answers by calling operations of PublishingReceiver.
class WebPage {
 public:
  static std::shared_ptr<WebPage> Local();
  virtual ~WebPage() = default;

  virtual std::string address() const = 0;
  virtual void call(const std::string& function, const List& arguments = {}) = 0;
};
