#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/Global.h"
#include "base/Value.h"

// The social network on which players have their friends.
class SocialNetwork {
 public:
  struct Token {
    std::string text, userId;  // never log the text
    std::vector<std::string> permissions;
  };
  using Texts = std::vector<std::string>;
  using Address = std::function<void(const std::string& address)>;  // "" for none

  // The web address that starts the app, for the local version.
  static inline Global<std::string> OpenedBy;

  static std::shared_ptr<SocialNetwork> Local();
  virtual ~SocialNetwork() = default;

  virtual void start(std::function<void()> done) = 0;
  virtual std::optional<Token> token() = 0;  // none while nobody is signed in
  bool signedIn() { return token().has_value(); }
  // token() tells how it went.
  virtual void signIn(const Texts& scopes, std::function<void()> answer) = 0;
  virtual void signOut() = 0;

  virtual void appLink(Address answer) = 0;          // that opened the app
  virtual void deferredAppLink(Address answer) = 0;  // that led to its installation

  // "GET" or "DELETE"; lists come as pages: {"data": [...], "paging": {...}}. None when it failed.
  virtual void request(const std::string& path, const std::string& method,
                       std::function<void(const Value& result)> answer) = 0;
  // At most 50 at once.
  virtual void askFriends(const std::string& message, const Texts& ids, const std::string& data,
                          const std::string& title, std::function<void(bool cancelled)> answer) = 0;
  virtual void share(const std::string& target, const std::string& link,
                     const std::string& name) = 0;
  virtual void event(const std::string& name, double value = 0, const Map& data = {}) = 0;
  // In a browser. The result has a "status" ("completed", "initiated") or an "error_code".
  virtual void pay(const std::string& product, std::function<void(const Map& result)> answer) = 0;
  virtual void purchase(double amount, const std::string& currency, const Map& data) = 0;
  virtual std::string picture(const std::string& userId) = 0;  // its address
};
