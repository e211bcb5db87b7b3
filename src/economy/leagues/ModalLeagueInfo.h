#pragma once
#include "core/dialogs/MonoModal.h"
#include "data/Forward.h"
#include "data/rows/Held.h"

// All leagues, with a player in the one that his trophies have earned.
class ModalLeagueInfo : public MonoModal {
  DESCRIBED(ModalLeagueInfo, MonoModal)
 public:
  static Ref<ModalLeagueInfo> Make(Held<User> who);
  const Held<User>& who() const { return _who; }
  Held<TypeRow> league() const;  // below all leagues: the lowest

 private:
  Held<User> _who;
};
