#pragma once
#include "core/dialogs/MonoModal.h"
#include "economy/tournaments/TierReport.h"

class MonoTray;

// All tiers of today's tournament with their prizes, how far each is from the player, and the
// friends in it.
class ModalAllTiers : public MonoModal {
  DESCRIBED(ModalAllTiers, MonoModal)
 public:
  static Ref<ModalAllTiers> Make();
  const TierReport::Tier* tierInfo(int id) const { return _report.find(id); }  // or none
  int score() const { return _report.score; }

 private:
  struct StateLoading : MonoState {};
  struct StateLoaded : MonoState {};

  void show(const TierReport& report);

  Ref<MonoTray> _grid;
  TierReport _report;
};
