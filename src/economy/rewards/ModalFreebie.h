#pragma once
#include "core/dialogs/MonoModal.h"

class MLDisplay;
class Uncollected;
class ServerRequest;

// Claims the freebies that are due and shows what they bring.
class ModalFreebie : public MonoModal {
  DESCRIBED(ModalFreebie, MonoModal)
 public:
  static std::vector<int> Due();  // ids of table "freebies"
  static Ref<ModalFreebie> Make(const std::vector<int>& freebies);
  void make(const std::vector<int>& freebies);
  void tapClaim();

 private:
  void afterClaim(const Held<ServerRequest>& reply);
  void collect();

  Ref<MLDisplay> _mlDisplay;
  Held<OstrandML> _payout;
  std::shared_ptr<Uncollected> _granted;  // none before the server has given it
  bool _tapped = false;
};
