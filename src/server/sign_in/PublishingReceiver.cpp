/*
 * Turns the JSON text that the hosting page sends to a node into a Map and passes it to the
 * listener set for that call. Make has to put the node in place before the page can reach it.
 */
#include "server/sign_in/PublishingReceiver.h"

#include "base/Json.h"
#include "base/Log.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/scene/Scene.h"

void PublishingReceiver::describe(Class<PublishingReceiver>& c) {
  c.operation("KongregateLogin", &PublishingReceiver::KongregateLogin);
  c.operation("KongregatePayment", &PublishingReceiver::KongregatePayment);
  c.operation("KongregateLoggedIn", &PublishingReceiver::KongregateLoggedIn);
}

void PublishingReceiver::Make() {
  // The lookup by name makes a second call do nothing, so the page finds one receiver.
  if (Scene::Find("PublishingReceiver")) return;
  Node& node = Node::Make("PublishingReceiver");
  node.add<PublishingReceiver>();
  Scene::Keep(node);
}

static void hand(const std::string& info, PublishingReceiver::Listener listener) {
  auto answer = Json::Read(info);
  // JSON that parses but holds no object, such as [1], is refused too, because listeners take a
  // Map.
  if (!answer || !answer->isMap())
    return Log::Warning("The hosting page sent something unreadable");
  if (listener) listener(answer->map());
}
void PublishingReceiver::KongregateLogin(const std::string& info) {
  hand(info, KongregateLoginListener);
}
void PublishingReceiver::KongregatePayment(const std::string& info) {
  hand(info, KongregatePaymentListener);
}
