/*
 * Runs the overlay of a search through its three states. Make starts the wheel and picks a tip.
 * Once found is called, the wheel gives way to the check mark and the caller's action runs after
 * that. Finally fadeOut removes the overlay, but only from the check mark's state. The tip and its
 * time are shared by all overlays, so they outlast any single search.
 */
#include "match_screen/opening/SharedMatchSearch.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/TweenHelpers.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/system/LocalStore.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"
#include "server/transport/ServerTime.h"

struct SharedMatchSearch::StateEnter : MonoState {
  void enter(const Map&) override {
    Sequence s;
    TweenHelpers::AppendSound(s, "sfxStarLoading");
    const Ref<Node> wheel = machine<SharedMatchSearch>()->_spinner;
    // The turn is added to the current angle; as a target, 360 degrees would be where the wheel
    // already stands.
    s.append(Tween::Turn(wheel, {0, 0, -360}, 1, Spin::Add).ease(Ease::InOutBack));
    // Repeats without end, so exit has to stop it.
    _s = s.wait(1).loops(-1);
  }
  void exit() override { _s.stop(); }

  Tween _s;
};

struct SharedMatchSearch::StateCheckMark : MonoState {};

struct SharedMatchSearch::StateExit : MonoState {
  void enter(const Map&) override {
    constexpr float untilCovered = 0.25f;  // by the introduction
    // The node is destroyed only after the delay and the fade, 0.75 seconds in all.
    Tween::Fade(GetComponent<Group>(), 0, 0.5f).delay(untilCovered).then(later(this, [this] {
      destroy(node());
    }));
  }
};

void SharedMatchSearch::describe(Class<SharedMatchSearch>& c) {
  using T = SharedMatchSearch;
  c.field("_tipArea", &T::_tipArea).field("_tip", &T::_tip).field("_chechmark", &T::_chechmark);
  c.field("_spinner", &T::_spinner)
      .field("_title", &T::_title)
      .operation("tapCancel", &T::tapCancel)
      .global("ShowTips", &T::ShowTips);
  c.states<StateEnter, StateCheckMark, StateExit>();
}

Ref<SharedMatchSearch> SharedMatchSearch::Make(std::function<void()> callbackCancel) {
  auto overlay = FactoryHelpers::create<SharedMatchSearch>("shared/sharedMatchSearch");
  overlay->make(std::move(callbackCancel));
  return overlay;
}

void SharedMatchSearch::make(std::function<void()> callbackCancel) {
  _callbackCancel = std::move(callbackCancel);
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::Modal);
  toState<StateEnter>();
  _chechmark->setScale(0);
  showTip();
}

// The first one tells what a new player has seen on his boards and nobody has explained.
static Held<TypeRow> nextTip(const TypeTable& tips) {
  constexpr const char* tipsRead = "tipsRead";
  // The mark is kept on the device: the first tip is shown once, and from then on the table's
  // weights decide.
  if (LocalStore::Has(tipsRead)) return tips.weightedRandom("weight");
  LocalStore::Set(tipsRead, 1);
  return tips.first();
}

// A tip stays for a minute, so that a search which begins anew does not take it from the reader.
void SharedMatchSearch::showTip() {
  constexpr int secondsToRead = 60;
  const auto tips = ShowTips ? TypeSelect::Select("tips") : nullptr;
  // A tip chosen at second 1000 stays up to 1060 and is replaced by a search from 1061 on. The
  // time starts at 0, so the first search always chooses.
  if (tips && _TipTime < ServerTime::Now() - secondsToRead) {
    if (const auto next = nextTip(*tips)) _Tip = next->id();
    _TipTime = ServerTime::Now();
  }
  // The tip is looked up by its id each time. Without such a row, or with tips turned off, the
  // whole area is hidden.
  const auto tip = tips ? tips->row(_Tip) : nullptr;
  if (tip) _tip->setText(tip->getString("text"));
  _tipArea->show(bool(tip));
}

void SharedMatchSearch::found(std::function<void()> afterAnimation) {
  // A second call finds another state and runs its action at once, without the check mark.
  if (!state<StateEnter>()) return afterAnimation();
  // Leaving the first state stops the endless turning before the wheel shrinks.
  toState<StateCheckMark>();
  Sequence s;
  s.append(Tween::Scale(_spinner, 0, 0.25f))
      .append(Tween::Scale(_chechmark, 0.5f, 0.25f).ease(Ease::OutBack));
  TweenHelpers::AppendSound(s, "sfxCheckmarkSoundEffect").wait(1);
  s.append(Tween::Scale(_chechmark, 0, 0.25f).ease(Ease::InBack))
      .then(later(this, std::move(afterAnimation)));
}

void SharedMatchSearch::fadeOut() {
  // Before found has run, or when the fade is already under way, this does nothing.
  if (state<StateCheckMark>()) toState<StateExit>();
}

void SharedMatchSearch::announceReturn() { _title->setText(localized("Back to your match")); }

void SharedMatchSearch::tapCancel() {
  if (_callbackCancel) _callbackCancel();
}
