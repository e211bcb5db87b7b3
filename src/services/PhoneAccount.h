#pragma once
#include <functional>
#include <memory>
#include <string>

// The account with which somebody uses the phone, as a way to sign in here.
class PhoneAccount {
 public:
  enum class State { Authorised, Revoked, NotFound, Cancelled };

  static std::shared_ptr<PhoneAccount> Local();
  virtual ~PhoneAccount() = default;

  // User and identity token are "" unless authorised. Never log the token.
  virtual void signIn(
      std::function<void(State state, const std::string& userId, const std::string& identityToken)>
          answer) = 0;
  virtual void stateOf(const std::string& userId, std::function<void(State state)> answer) = 0;
};
