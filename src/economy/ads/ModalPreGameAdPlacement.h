#pragma once
#include "core/dialogs/MonoModal.h"
#include "economy/ads/AdPlayer.h"

// Before a match: a hint or a spell for watching an advertisement.
class ModalPreGameAdPlacement : public MonoModal {
  DESCRIBED(ModalPreGameAdPlacement, MonoModal)
 public:
  class StateInspires : public MonoState {};
  class StateSpells : public MonoState {};

  // The callback goes on to the match, after the reward or without it.
  static Ref<ModalPreGameAdPlacement> Make(Ref<AdPlacement> ap, Action callback);
  void make(Ref<AdPlacement> ap, Action callback);

  void tapNoThanks();
  void tapWatchAd();

 private:
  void afterAdWatch(AdPlayer::ViewResult result);

  Ref<AdPlacement> _ap;
  Action _callback, _pause;
};
