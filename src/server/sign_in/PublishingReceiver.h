#pragma once
#include <functional>
#include <string>

#include "base/Global.h"
#include "base/Value.h"
#include "engine/scene/Component.h"

// Takes the calls of the page that hosts the game in a browser, which knows it by the name of its
// node.
class PublishingReceiver : public Component {
  DESCRIBED(PublishingReceiver, Component)
 public:
  using Listener = std::function<void(const Map& info)>;
  static inline Global<Listener> KongregateLoginListener, KongregatePaymentListener;

  static void Make();  // once per launch; it stays when the scene is loaded anew

  void KongregateLogin(const std::string& info);  // JSON
  void KongregatePayment(const std::string& info);
  void KongregateLoggedIn() {}
};
