/*
 * Ties a button to one placement and leads it through offer, view and aftermath. create() hides
 * the node until AdPlayer is ready and the placement can be offered. A tap holds back server
 * responses, changes the art and plays; the result then chooses between the behaviour for success
 * and the one for failure, and Reload goes back to waiting for the placement. Two fields carry
 * this along: _waiting is the one pending wait, and _pause both holds the responses and marks a
 * view as running.
 */
#include "economy/ads/AdWatchButton.h"

#include "data/expressions/OstrandML.h"
#include "data/tables/TypeRow.h"
#include "economy/ads/AdPlacement.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "server/reports/AnalyticsWrapper.h"

using WhenUnavailable = AdWatchButton::UnavailableBehaviour;
using BeforeView = AdWatchButton::BeforeViewBehaviour;
using AfterView = AdWatchButton::AfterViewBehaviour;

static Enumeration<WhenUnavailable> whenUnavailable{
    {"HideButton", WhenUnavailable::HideButton},
    {"DestroyButton", WhenUnavailable::DestroyButton},
    {"ShowUnavailableArt", WhenUnavailable::ShowUnavailableArt},
    {"DestroyObject", WhenUnavailable::DestroyObject}};
static Enumeration<BeforeView> beforeView{{"ShowSuccessArt", BeforeView::ShowSuccessArt},
                                          {"ShowLoadingArt", BeforeView::ShowLoadingArt},
                                          {"HideButton", BeforeView::HideButton},
                                          {"DestroyButton", BeforeView::DestroyButton},
                                          {"BecomeUnavailable", BeforeView::BecomeUnavailable}};
static Enumeration<AfterView> afterView{{"Reload", AfterView::Reload},
                                        {"ShowSuccessArt", AfterView::ShowSuccessArt},
                                        {"HideButton", AfterView::HideButton},
                                        {"DestroyButton", AfterView::DestroyButton},
                                        {"BecomeUnavailable", AfterView::BecomeUnavailable}};

void AdWatchButton::describe(Class<AdWatchButton>& c) {
  using Me = AdWatchButton;
  c.field("_button", &Me::_button).field("_placementID", &Me::_placementID);
  c.field("_unavailableBehaviour", &Me::_unavailableBehaviour)
      .field("_beforeViewBehaviour", &Me::_beforeViewBehaviour);
  c.field("_afterSuccessfulViewBehaviour", &Me::_afterSuccessfulViewBehaviour);
  c.field("_afterFailedViewBehaviour", &Me::_afterFailedViewBehaviour);
  c.field("_claimMLOnSuccess", &Me::_claimMLOnSuccess);
  c.field("_availableArt", &Me::_availableArt).field("_loadingArt", &Me::_loadingArt);
  c.field("_unavailableArt", &Me::_unavailableArt).field("_successArt", &Me::_successArt);
  c.event("_onSuccessfulView", &Me::onSuccessfulView).event("_onMLPayout", &Me::onMLPayout);
  c.operation("tapButton", &Me::tapButton).operation("unavailable", &Me::unavailable);
}

static void showArt(const Ref<Node>& art, bool shown = true) {
  // Art is optional: a reference that is not set is passed over, so a button can do with only some
  // of the pictures.
  if (art) art->show(shown);
}

// Browsers show no advertisements.
void AdWatchButton::create() {
  // Hidden from the start, since the placements may come much later or not at all.
  node().hide();
  _button->setInteractable(false);
  if (AdPlayer::InBrowser()) return destroy(node());
  _button->clicked.listen(this, [this] { tapButton(); });
  AdPlayer::WhenReady(this, [this] { setup(); });
}

void AdWatchButton::setup() {
  // Without such a placement the node stays hidden, and tapButton() does nothing.
  _ap = AdPlayer::GetPlacement(_placementID);
  showArt(_loadingArt, false);
  if (_ap) whenAvailable(&AdWatchButton::setupButton);
}

// Now, or when the placement says so; until then the button is hidden.
void AdWatchButton::whenAvailable(void (AdWatchButton::*step)()) {
  // Ends an earlier wait first, so that one announcement does not run two steps.
  _waiting.end();
  if (_ap->isAvailable()) return (this->*step)();
  node().hide();
  // Asks again when told, instead of running the step directly: if the placement is no longer
  // available by then, the wait starts anew. The step is setupButton() for the first offer and
  // reloadPlacement() after a view.
  _waiting = _ap->onAdAvailable.add(this, [this, step] { whenAvailable(step); });
}

void AdWatchButton::setupButton() {
  // A behaviour may have destroyed the button in the meantime.
  if (!_button) return;
  node().show();
  showArt(_availableArt);
  _button->node().show();
  _button->setInteractable(true);
}

void AdWatchButton::reloadPlacement() {
  AnalyticsWrapper::AdOffer(true, AnalyticsWrapper::Network::None, std::to_string(_placementID));
  setupButton();
}

// The counters wait until the view has ended.
void AdWatchButton::tapButton() {
  // _pause is set until afterPlay() takes it, so further taps during a view are dropped.
  if (_pause || !_ap) return;
  _button->setInteractable(false);
  // The pause and the art of beforePlay() must be in place before play(), which may report a
  // failure within the call; afterPlay() then releases the one and clears the other.
  _pause = ServerRequest::ProcessResponsesPause(10);
  beforePlay();
  _ap->play(later(this, [this](AdPlayer::ViewResult result) { afterPlay(result); }));
}

void AdWatchButton::beforePlay() {
  for (const Ref<Node>& art : {_loadingArt, _availableArt, _unavailableArt}) showArt(art, false);
  // Borrows the steps of apply() where both sets of behaviours agree; only the loading art has no
  // counterpart there.
  switch (_beforeViewBehaviour) {
    case BeforeView::ShowSuccessArt:
      return apply(AfterView::ShowSuccessArt);
    case BeforeView::ShowLoadingArt:
      return showArt(_loadingArt);
    case BeforeView::HideButton:
      return apply(AfterView::HideButton);
    case BeforeView::DestroyButton:
      return apply(AfterView::DestroyButton);
    case BeforeView::BecomeUnavailable:
      return apply(AfterView::BecomeUnavailable);
  }
}

void AdWatchButton::afterPlay(AdPlayer::ViewResult result) {
  // Emptied before it is called, so the responses are released once and the button accepts a tap
  // again.
  std::exchange(_pause, {})();
  // All art goes first, so that the behaviour that follows starts from a blank button whatever was
  // shown during the view.
  for (const Ref<Node>& art : {_loadingArt, _availableArt, _unavailableArt, _successArt})
    showArt(art, false);
  if (result == AdPlayer::ViewResult::Watched)
    afterWatched();
  else
    afterDidNotSucceed();
}

void AdWatchButton::afterWatched() {
  Held<OstrandML> payout = _ap->type()->getOML("payout");
  // Only tells listeners what the payout is; the server grants it. An empty payout is not
  // announced.
  if (_claimMLOnSuccess && !payout->tokens().empty()) onMLPayout(payout);
  applySuccess();
}

void AdWatchButton::applySuccess() {
  // Runs before the event, so with Reload the placement has already been asked again when
  // listeners hear of the success.
  apply(_afterSuccessfulViewBehaviour);
  onSuccessfulView();
}

void AdWatchButton::afterDidNotSucceed() { apply(_afterFailedViewBehaviour); }

void AdWatchButton::apply(AfterViewBehaviour behaviour) {
  // May be gone already; showArt() then has nothing to do.
  Ref<Node> button = _button ? &_button->node() : nullptr;
  switch (behaviour) {
    // The one behaviour that makes the button tappable again, through setupButton(). During a
    // cooldown the whole node is hidden and comes back when the placement announces itself.
    case AfterView::Reload:
      return whenAvailable(&AdWatchButton::reloadPlacement);
    case AfterView::ShowSuccessArt:
      return showArt(_successArt);
    case AfterView::HideButton:
      return showArt(button, false);
    case AfterView::DestroyButton:
      return destroy(button);
    case AfterView::BecomeUnavailable:
      return showArt(_unavailableArt);
  }
}

void AdWatchButton::unavailable() {
  // Shown in each case, which is why ShowUnavailableArt needs no test below. DestroyObject takes
  // the whole node with it, the other two touch only the button.
  showArt(_unavailableArt);
  if (_unavailableBehaviour == WhenUnavailable::HideButton) apply(AfterView::HideButton);
  if (_unavailableBehaviour == WhenUnavailable::DestroyButton) apply(AfterView::DestroyButton);
  if (_unavailableBehaviour == WhenUnavailable::DestroyObject) destroy(node());
}
