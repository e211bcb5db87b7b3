#pragma once
#include <functional>
#include <memory>
#include <string>

// The pictures on the player's device.
class Gallery {
 public:
  enum class Permission { Granted, Ask, Denied };

  static std::shared_ptr<Gallery> Local();
  virtual ~Gallery() = default;

  virtual Permission state() = 0;
  virtual void ask(std::function<void(Permission)> answer) = 0;
  // The path of a file, or "" when the player picked none.
  virtual void pick(const std::string& title, const std::string& type,
                    std::function<void(const std::string& path)> answer) = 0;
  virtual bool canOpenSettings() = 0;
  virtual void openSettings() = 0;  // of this app, where the permission can be given
};
