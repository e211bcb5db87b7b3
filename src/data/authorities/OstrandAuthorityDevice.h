#pragma once
#include "data/authorities/OstrandAuthority.h"

namespace Tarnwell::Ostrand {

// Keeps its objects in files on the device. Its one player needs no server to sign in.
class OstrandAuthorityDevice : public OstrandAuthority {
 public:
  static OstrandAuthorityDevice& Singleton();

  Held<User> me() override { return _me; }
  void authenticate(const Map& credentials,
                    std::function<void(const Map& reply)> callback) override;
  bool keepsFiles() const override { return true; }

 private:
  Held<User> _me;
};

}  // namespace Tarnwell::Ostrand
