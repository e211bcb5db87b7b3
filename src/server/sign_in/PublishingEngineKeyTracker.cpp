#include "server/sign_in/PublishingEngineKeyTracker.h"

#include "base/Digest.h"
#include "base/Json.h"
#include "server/platform/NotificationWrapper.h"
#include "server/sign_in/Authentications.h"
#include "server/transport/ServerRequest.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"

PublishingEngineKeyTracker::PublishingEngineKeyTracker(std::function<void()> callback) {
  using Portal = PublishingEngine::AuthenticationKongregate;
  Map keys;
  if (auto token = Services::Get<SocialNetwork>().token()) {
    keys.set("fb_token", token->text);
    keys.set("fb_uid", token->userId);
  }
  if (Portal::State() == Portal::ConnectedState::Connected) keys.set("kong_uid", Portal::UserId());
  if (!NotificationWrapper::PlayerId->empty()) {
    keys.set("android_notif_token", NotificationWrapper::PushToken.get());
    keys.set("android_notif_id", NotificationWrapper::PlayerId.get());
  }
  ServerRequest::Send("PESaveKeys",
                      [callback = std::move(callback)](const Held<ServerRequest>&) {
                        if (callback) callback();
                      },
                      {{"payload", Digest::Base64(Json::Write(keys))}}, {});
}
