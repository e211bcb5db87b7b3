/*
 * Puts a button and four pieces of art around one ad placement. Three settings choose how it acts
 * when there is no advertisement, when a view begins and when one ends, and two events report the
 * outcome to listeners.
 */
#pragma once
#include "economy/ads/AdPlayer.h"
#include "engine/scene/Component.h"

class Button;

// Offers the advertisement of one placement, and is hidden until there is one. Its template says
// what it looks like before, during and after a view.
class AdWatchButton : public Component {
  DESCRIBED(AdWatchButton, Component)
 public:
  enum class UnavailableBehaviour { HideButton, DestroyButton, ShowUnavailableArt, DestroyObject };
  enum class BeforeViewBehaviour {
    ShowSuccessArt,
    ShowLoadingArt,
    HideButton,
    DestroyButton,
    BecomeUnavailable
  };
  enum class AfterViewBehaviour {
    Reload,
    ShowSuccessArt,
    HideButton,
    DestroyButton,
    BecomeUnavailable
  };
  using AfterSuccessfulViewBehaviour = AfterViewBehaviour;
  using AfterFailedViewBehaviour = AfterViewBehaviour;
  using SucessfulViewEvent = Event<>;
  using MLPayoutEvent = Event<Held<OstrandML>>;

  // Carries no arguments, unlike onMLPayout, whose listeners are handed the payout itself.
  SucessfulViewEvent onSuccessfulView;
  MLPayoutEvent onMLPayout;

  void tapButton();
  void unavailable();

  void create() override;

 private:
  void setup();
  void setupButton();
  void beforePlay();
  void afterPlay(AdPlayer::ViewResult result);
  void afterWatched();
  void applySuccess();
  void afterDidNotSucceed();
  void apply(AfterViewBehaviour behaviour);
  void reloadPlacement();
  // Accepts only methods without parameters, such as setup; afterPlay and apply do not fit its
  // signature.
  void whenAvailable(void (AdWatchButton::*step)());

  Ref<Button> _button;
  int _placementID = 0;
  UnavailableBehaviour _unavailableBehaviour = UnavailableBehaviour::DestroyButton;
  BeforeViewBehaviour _beforeViewBehaviour = BeforeViewBehaviour::ShowLoadingArt;
  // Both after-view fields have the same enum type under two aliases, so the compiler will not
  // notice if they are swapped. By default a successful view ends in the success art and a failed
  // one in a reload.
  AfterSuccessfulViewBehaviour _afterSuccessfulViewBehaviour = AfterViewBehaviour::ShowSuccessArt;
  AfterFailedViewBehaviour _afterFailedViewBehaviour = AfterViewBehaviour::Reload;
  bool _claimMLOnSuccess = true;
  Ref<Node> _availableArt, _loadingArt, _unavailableArt, _successArt;
  Ref<AdPlacement> _ap;
  Action _pause;
  Subscription _waiting;
};
