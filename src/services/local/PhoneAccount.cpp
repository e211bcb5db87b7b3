/*
 * Plays the phone's account with a question, a random token and a flag, both kept in LocalStore.
 * The token is made at the first sign-in that goes through and handed out again at later ones,
 * while the user id is derived from the device's id and needs no storage.
 */
#include "services/PhoneAccount.h"

#include "base/Digest.h"
#include "base/Random.h"
#include "data/texts/Localization.h"
#include "engine/scene/App.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "services/local/Question.h"

namespace {

class LocalAccount : public PhoneAccount {
 public:
  void signIn(std::function<void(State, const std::string&, const std::string&)> answer) override {
    auto enter = [answer](bool stays) {
      if (LocalStore::Secret(token).empty())
        LocalStore::SetSecret(token, Digest::Base64(Random::Secure(32)));
      // "Only this time" stores 0: this sign-in succeeds all the same, but stateOf answers Revoked
      // afterwards.
      LocalStore::Set(allowed, int(stays));
      answer(State::Authorised, userId(), LocalStore::Secret(token));
    };
    Question::Ask(localized("Use the account of this phone to sign in to Pellorin?"),
                  {{"Continue", [=] { enter(true); }},
                   {"Only this time", [=] { enter(false); }},
                   {"Cancel", [=] { answer(State::Cancelled, "", ""); }}});
  }

  void stateOf(const std::string& user, std::function<void(State)> answer) override {
    // The id is compared first, so a foreign one is NotFound whatever the flag says.
    State state = user != userId()           ? State::NotFound
                  : LocalStore::Int(allowed) ? State::Authorised
                                             : State::Revoked;
    nextFrame([answer, state] { answer(state); });
  }

 private:
  static constexpr const char *token = "phone.token", *allowed = "phone.allowed";
  static std::string userId() { return "phone." + Digest::Md5("phone" + Device::Id()); }
};

}  // namespace

std::shared_ptr<PhoneAccount> PhoneAccount::Local() { return std::make_shared<LocalAccount>(); }
