/*
 * Slides a notice up from below the screen, lets it stay and slides it down again. Make creates
 * it, and make stores the actions and fills the bindings; start parks the container out of sight
 * and waits for its turn through ToastTurn. The end of the stay, close and action all lead to
 * goDown, which destroys the node and runs the callback.
 */
#include "core/widgets/SharedToast.h"

#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/User.h"
#include "core/widgets/ToastTurn.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/names/Class.h"

static constexpr float highPlace = 272, secondsOfSlide = 1, secondsOfStay = 3;

class SharedToast::ParentState : public MonoState {};
class SharedToast::StateAction : public ParentState {};
class SharedToast::StateActionComplete : public ParentState {};

void SharedToast::describe(Class<SharedToast>& c) {
  c.field("_container", &SharedToast::_container)
      .field("_actionButton", &SharedToast::_actionButton);
  c.operation("action", &SharedToast::action).operation("close", &SharedToast::close);
  c.states<StateAction, StateActionComplete>();
}

Ref<SharedToast> SharedToast::Make(const std::string& userid, const std::string& text,
                                   Action closeAction, Action buttonAction,
                                   const std::string& actionIcon, Action callback) {
  auto toast = FactoryHelpers::create<SharedToast>("shared/sharedToast");
  toast->make(userid, text, std::move(closeAction), std::move(buttonAction), actionIcon,
              std::move(callback));
  return toast;
}

void SharedToast::make(const std::string& userid, const std::string& text, Action closeAction,
                       Action buttonAction, const std::string& actionIcon, Action callback) {
  _closeAction = std::move(closeAction);
  _buttonAction = std::move(buttonAction);
  _callback = std::move(callback);
  auto user = OstrandAuthorityServer::Singleton().get<User>(userid);
  auto source = std::make_shared<TieInDataSource>(
      Map{{"avatar", userid}, {"image", ImageHelpers::imageURL(user.get())}, {"text", text}});
  // Without a button action no state is entered, the button is hidden and actionIcon is not used.
  if (_buttonAction) {
    toState<StateAction>();
    source->set("actionIcon", actionIcon);
  }
  _actionButton->show(bool(_buttonAction));
  node().need<TieInDispatcher>().dispatch(source);
}

// Out of the screen, also where the layer ends before its edge.
float SharedToast::lowPlace() const { return -10 - CanvasManager::Padding().bottom; }

void SharedToast::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
  // Only the height changes; the template's horizontal place is kept.
  _container->setAnchored({_container->anchored().x, lowPlace()});
  node().need<ToastTurn>().await(later(this, [this] {
    Sequence life;
    TweenHelpers::AppendSound(life, "sfxToastSound");
    // Untouched, the notice takes 1 second up, 3 of rest and 1 down: 5 in all, counted from its
    // turn.
    life.append(Tween::AnchoredY(_container, highPlace, secondsOfSlide)).wait(secondsOfStay);
    life.then(later(this, [this] { goDown(); }));
  }));
}

// Each answer counts once, however often the notice is tapped on its way down.
static void answer(Action& action) {
  // The stored action is emptied before it runs, so a further tap, even one caused by the action
  // itself, finds nothing to call.
  if (auto once = std::exchange(action, {})) once();
}

void SharedToast::action() {
  toState<StateActionComplete>();
  // The close action therefore runs before the button action, and the slide down has already been
  // started by then.
  close();
  answer(_buttonAction);
}

void SharedToast::close() {
  // Runs only for a tap: when the stay simply ends, goDown is called directly and the close action
  // is left out.
  answer(_closeAction);
  goDown();
}

void SharedToast::goDown() {
  // A tap and the end of the stay can both arrive here; the first starts the slide, so the
  // callback runs only once.
  if (std::exchange(_down, true)) return;
  // A slide up may still be under way and would pull the container the other way.
  Tween::Stop(_container);
  Tween::AnchoredY(_container, lowPlace(), secondsOfSlide).then(later(this, [this] {
    destroy(node());
    if (_callback) _callback();
  }));
}
