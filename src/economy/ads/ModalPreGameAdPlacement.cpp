/*
 * Offers a reward for an advertisement before a match and calls the callback once the player
 * declines or has closed the reward. Server responses are held back from the tap until the result
 * is known, or longer if a reward is shown. The placement's name picks the state, and the state
 * picks the reward dialog.
 */
#include "economy/ads/ModalPreGameAdPlacement.h"

#include "core/dialogs/OpenDialog.h"
#include "data/tables/TypeRow.h"
#include "economy/ads/AdPlacement.h"
#include "economy/packs/ModalPackOpen.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "economy/rewards/ObserverPause.h"
#include "engine/names/Class.h"

void ModalPreGameAdPlacement::describe(Class<ModalPreGameAdPlacement>& c) {
  c.operation("tapNoThanks", &ModalPreGameAdPlacement::tapNoThanks);
  c.operation("tapWatchAd", &ModalPreGameAdPlacement::tapWatchAd)
      .states<StateInspires, StateSpells>();
}

Ref<ModalPreGameAdPlacement> ModalPreGameAdPlacement::Make(Ref<AdPlacement> ap, Action callback) {
  auto dialog = openDialog<ModalPreGameAdPlacement>("modal/modalPreGameAdPlacement");
  dialog->make(std::move(ap), std::move(callback));
  return dialog;
}

void ModalPreGameAdPlacement::make(Ref<AdPlacement> ap, Action callback) {
  _ap = std::move(ap);
  _callback = std::move(callback);
  // A name other than these two enters neither state, and a watched advertisement then takes the
  // pack branch.
  const std::string name = _ap->type()->getString("name");
  if (name == "inspire") toState<StateInspires>();
  if (name == "power_ups") toState<StateSpells>();
}

void ModalPreGameAdPlacement::tapNoThanks() {
  if (_pause || closing()) return;
  close();
  _callback();
}

void ModalPreGameAdPlacement::tapWatchAd() {
  // A held pause means that an advertisement is running, so it also blocks a second tap.
  if (_pause || closing()) return;
  _pause = ServerRequest::ProcessResponsesPause(10);
  _ap->play(later(this, [this](AdPlayer::ViewResult result) { afterAdWatch(result); }));
}

// An advertisement that was not seen to its end leaves the offer open.
void ModalPreGameAdPlacement::afterAdWatch(AdPlayer::ViewResult result) {
  // Emptying _pause makes both buttons work again if the offer stays open.
  Action release = std::exchange(_pause, {});
  if (result != AdPlayer::ViewResult::Watched) return release();
  close();
  if (state<StateInspires>())
    return ModalItemsReceived::Make(_ap->type()->getOML("payout"), _callback)
        ->onClose.listen(nullptr, release);
  // The main screen would open the pack a second time.
  Action observe = pauseObservers();
  // Observers must be paused before the responses are let through, and resume when the pack
  // closes.
  release();
  ModalPackOpen::Make(ModalPackOpen::Everything)
      ->onClose.listen(nullptr, [observe, callback = _callback] {
        observe();
        callback();
      });
}
