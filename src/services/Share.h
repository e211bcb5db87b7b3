#pragma once
#include <memory>
#include <string>

// Hands something to another app that the player picks.
class Share {
 public:
  static std::shared_ptr<Share> Local();
  virtual ~Share() = default;

  virtual void text(const std::string& message) = 0;
  virtual void picture(const std::string& file, const std::string& message) = 0;
};
