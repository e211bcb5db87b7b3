#pragma once
#include <functional>
#include <memory>
#include <string>

// Tells which advertisement an installation came from. Without a token of its own the game never
// calls it.
class Attribution {
 public:
  struct Callbacks {
    std::function<void(const std::string& line)> log;
    std::function<void()> sessionTracked;
    std::function<void(const std::string& id, const std::string& message,
                       const std::string& response)>
        sessionFailed;
  };

  static std::shared_ptr<Attribution> Local();
  virtual ~Attribution() = default;

  virtual void start(const std::string& token, const std::string& environment,
                     Callbacks callbacks) = 0;
  virtual std::string id() = 0;  // "" while it is not known
  virtual void event(const std::string& token) = 0;
  virtual void revenue(const std::string& token, double amount, const std::string& currency,
                       const std::string& transaction) = 0;
};
