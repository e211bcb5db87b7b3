#pragma once
#include "core/dialogs/MonoModal.h"
#include "core/helpers/Countdown.h"

class Text;

// Over everything: the server has shut the player out, for ever or for some time. It stays open
// until the server lets him in again.
class ModalUserBanned : public MonoModal {
  DESCRIBED(ModalUserBanned, MonoModal)
 public:
  static constexpr int64_t ForEver = -1;

  // Its end, on the server's clock. One notice tells the latest.
  static Ref<ModalUserBanned> Make(const std::string& banReason, int64_t banTime);
  void make(const std::string& banReason, int64_t banTime);
  void create() override;
  void frame() override;

 private:
  Ref<Text> _banReason, _banTimeDescription, _banTimeDisplay;
  int64_t _banTime = ForEver, _asked = 0;  // on the server's clock
  Countdown _countdown;
};
