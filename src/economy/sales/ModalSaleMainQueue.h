#pragma once
#include "core/assets/ThemeObjects.h"
#include "core/dialogs/MonoModal.h"
#include "economy/sales/SaleCarousel.h"

// The offers of the day as a dialog. Without any it closes at once.
class ModalSaleMainQueue : public MonoModal, public SaleCarousel {
  DESCRIBED(ModalSaleMainQueue, MonoModal)
 public:
  static Ref<ModalSaleMainQueue> Make();
  void make();

  void tapBuy() override;
  void frame() override;

 private:
  void setTheme();
  void populate() override;
  void present(const SalePackages::Sale& bought, Action done) override;
  void offerIsGone() override { close(); }

  std::vector<ThemeObjects> _themes;
};
