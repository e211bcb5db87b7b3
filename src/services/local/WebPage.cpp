/*
 * Plays the part of a web portal around the game. A call by function name opens a question, and
 * the chosen button sends a JSON text to the PublishingReceiver of the scene, as the portal's page
 * would. Function names other than the two handled here are ignored, and so are all arguments.
 */
#include "services/WebPage.h"

#include "base/Digest.h"
#include "base/Json.h"
#include "base/Random.h"
#include "data/texts/Localization.h"
#include "engine/scene/Scene.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "server/sign_in/PublishingReceiver.h"
#include "services/local/Question.h"
#include "services/local/Receipt.h"

namespace {

using Answer = void (PublishingReceiver::*)(const std::string&);

void answerWith(Answer operation, const Map& info) {
  // The receiver is looked up when the button is pressed, not when the question is asked. Without
  // one in the scene the answer is dropped.
  if (auto receiver = Scene::First<PublishingReceiver>()) (receiver->*operation)(Json::Write(info));
}

class LocalPage : public WebPage {
 public:
  std::string address() const override { return OpenedAt; }
  void call(const std::string& function, const List&) override {
    if (function == "sendKongregateAuth") signIn();
    if (function == "buy") buy();
  }

 private:
  static void signIn() {
    constexpr const char* secret = "portal.token";
    // The token is made once, from 32 random bytes, and then reused. Together with the userId
    // derived from the device, it makes each sign-in on this device present the same member.
    if (LocalStore::Secret(secret).empty())
      LocalStore::SetSecret(secret, Digest::Base64(Random::Secure(32)));
    Map member{{"userId", Digest::Md5("portal" + Device::Id())},
               {"token", LocalStore::Secret(secret)}};
    Question::Ask(localized("The web portal knows you as Robin."),
                  {{"Sign in", [=] { answerWith(&PublishingReceiver::KongregateLogin, member); }}});
  }
  static void buy() {
    // Builds the action of a button: it adds the success mark to the result and holds its own copy
    // until the press. Cancel thus sends nothing but a success of 0, while Pay sends a receipt
    // with a success of 1.
    auto answer = [](Map result, int success) {
      result.set("success", success);
      return [=] { answerWith(&PublishingReceiver::KongregatePayment, result); };
    };
    Question::Ask(localized("Pay with the money of the web portal?"),
                  {{"Pay", answer(localReceipt(), 1)}, {"Cancel", answer({}, 0)}});
  }
};

}  // namespace

std::shared_ptr<WebPage> WebPage::Local() { return std::make_shared<LocalPage>(); }
