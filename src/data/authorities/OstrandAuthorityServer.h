#pragma once
#include "data/authorities/OstrandAuthority.h"

namespace Tarnwell::Ostrand {

// Mirrors the objects of the game server.
class OstrandAuthorityServer : public OstrandAuthority {
 public:
  static OstrandAuthorityServer& Singleton();

  // Everything that a reply says about rows and design tables, in the order in which it takes
  // effect. Rows of its "rowSets" that no "update" of it writes are gone afterwards, but for empty
  // ones that somebody listens to. What cannot be applied is logged, the rest takes effect.
  static void Apply(const Map& reply);

  Held<User> me() override;
  void authenticate(const Map& credentials,
                    std::function<void(const Map& reply)> callback) override;
  // The same while the player plays on: whoever else these credentials may belong to by now, only a
  // new session of his own counts, and that at once.
  void renew(const Map& credentials, std::function<void(const Map& reply)> callback);
  // Takes the session from the reply to the credentials. A reply without one leaves the session
  // there was.
  void afterAuth(const Value& reply, const std::function<void(const Map& reply)>& callback);

 private:
  std::string _userId;
};

}  // namespace Tarnwell::Ostrand
