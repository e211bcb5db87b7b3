#pragma once
#include "core/dialogs/MonoModal.h"

class MLDisplay;
class ServerRequest;

// Claims the freebies that are due and shows what they bring.
class ModalFreebie : public MonoModal {
  DESCRIBED(ModalFreebie, MonoModal)
 public:
  static Ref<ModalFreebie> Make(const std::vector<int>& freebies);  // ids of table "freebies"
  void make(const std::vector<int>& freebies);
  void tapClaim();

 private:
  void afterClaim(const Held<ServerRequest>& reply);
  void leave();

  Ref<MLDisplay> _mlDisplay;
  bool _granted = false, _tapped = false;
};
