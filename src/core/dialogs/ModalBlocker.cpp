#include "core/dialogs/ModalBlocker.h"

#include <algorithm>

#include "base/Log.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/SceneHelpers.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "engine/text/Theme.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"

static constexpr float scaleAtFirst = 0.86f, scaleAtLast = 0.94f, secondsOfFadeOut = 0.4f;

static Enumeration<ModalBlocker::Animation> animations{{"None", ModalBlocker::Animation::None},
                                                       {"PopIn", ModalBlocker::Animation::PopIn}};

void ModalBlocker::describe(Class<ModalBlocker>& c) {
  c.field("_blockerTemplate", &ModalBlocker::_blockerTemplate)
      .field("_fadeBlocker", &ModalBlocker::_fadeBlocker);
  c.field("_objectAnimation", &ModalBlocker::_objectAnimation);
  c.field("_closeOnBlockerTap", &ModalBlocker::_closeOnBlockerTap);
}

// Of all dialogs that are open, the newest last; with those, if wanted, that close in this frame.
static std::vector<ModalBlocker*> openBlockers(bool closingToo = false) {
  std::vector<ModalBlocker*> blockers;
  for (const Ref<MonoModal>& modal : MonoModal::OpenModals())
    if (auto* blocker = modal && (closingToo || !modal->closing())
                            ? modal->node().get<ModalBlocker>()
                            : nullptr)
      blockers.push_back(blocker);
  return blockers;
}

static int heightOf(const ModalBlocker* blocker) {
  using Layer = CanvasManager::Layer;
  const Node* layer = blocker->node().parent();
  if (layer == &CanvasManager::GetLayerQuiet(Layer::DoNotDestroy)) return 2;
  return layer == &CanvasManager::GetLayerQuiet(Layer::TopMost) ? 1 : 0;
}

// The dialog is put on its layer after this, and so lies over its blocker.
void ModalBlocker::create() {
  _blocker = _blockerTemplate ? _blockerTemplate->make() : FactoryHelpers::create("parts/blocker");
  TransformExtensions::SetCanvasLayer(*_blocker, CanvasManager::Layer::Modal);
  _listeners = _blocker->get<BlockerListeners>();
  _modal = node().get<MonoModal>();
  if (_modal) {
    _closing = _modal->onClose.add(this, [this] {
      // One answer.
      if (auto* button = _blocker ? _blocker->get<Button>() : nullptr)
        button->setInteractable(false);
      popOut();
    });
    _closed = _modal->onModalClose.add(this, [this] { modalClosed(); });
  }
  Ref<Button> beside = _closeOnBlockerTap ? _blocker->get<Button>() : nullptr;
  if (beside) _tapped = beside->clicked.add(this, [this] { tap(); });
  answerLater(beside);
  if (_fadeBlocker) _blockerImage = _blocker->get<Image>();
  const bool dimmed = takeOverDimmer();
  if (_blockerImage) _dimmer = _blockerImage->alpha();
  if (_blockerImage && !dimmed)
    Tween::Fade(_blockerImage, 0, Theme::App().time("dim")).ease(Ease::Linear).from();
  if (_objectAnimation == Animation::PopIn) popIn();
}

// A dialog that has gone to a higher layer takes its blocker along when something lies there:
// another dialog, or on the highest a tutorial's scene.
void ModalBlocker::start() {
  if (_modal && !_modal->closing() && !std::ranges::count(MonoModal::OpenModals(), _modal))
    Log::Error(_modal->info().name + "::create() does not call MonoModal::create()");
  ShowTopmost();
  Node* layer = node().parent();
  auto liesUnder = [&](const Ref<MonoModal>& other) {
    return other && other->node().parent() == layer && other->node().index() < node().index();
  };
  if (!_blocker || _blocker->parent() == layer) return;
  const bool onHighest = layer == &CanvasManager::GetLayerQuiet(CanvasManager::Layer::DoNotDestroy);
  if (!onHighest && std::ranges::none_of(MonoModal::OpenModals(), liesUnder)) return;
  _blocker->setParent(layer, Keep::Local);
  _blocker->setIndex(node().index());
}

// The second half of a double click is not meant for what the first has opened: until the dialog
// has come in, its blocker takes every touch and does nothing.
void ModalBlocker::answerLater(const Ref<Button>& beside) {
  const float seconds = Theme::App().time("pop_in");
  SceneHelpers::IgnoreTouches(node(), seconds);
  after(seconds, [beside] {
    if (beside) beside->setInteractable(true);
  });
}

void ModalBlocker::popIn() {
  float scale = _modal ? _modal->restingScale() : 1;
  node().setScale({scale * scaleAtFirst, scale * scaleAtFirst, 1});
  Tween::Scale(node(), {scale, scale, 1}, Theme::App().time("pop_in")).ease(Ease::OutBack);
}

bool ModalBlocker::dims() const { return _dimmer > 0 && !_back; }

// Whether the screen is dimmed already. A dialog that closes in this frame hands its dimmer over
// unseen.
bool ModalBlocker::takeOverDimmer() {
  const auto others = openBlockers(true);
  const bool dimmed = std::ranges::any_of(others, &ModalBlocker::dims);
  for (ModalBlocker* other : others) {
    if (!other->_modal || !other->_modal->closing() || !other->_blockerImage) continue;
    Tween::Stop(other->_blockerImage);
    other->_blockerImage->setAlpha(0);
  }
  return dimmed;
}

void ModalBlocker::ShowTopmost() {
  if (Scene::Ending()) return;  // the layers are going
  auto blockers = openBlockers();
  std::ranges::stable_sort(blockers, {}, heightOf);
  for (ModalBlocker* blocker : blockers) blocker->stepBack(blocker != blockers.back());
}

// It goes as if it were closed, and comes as if it were opened. The dimmer changes hands unseen.
void ModalBlocker::stepBack(bool back) {
  if (std::exchange(_back, back) == back) return;
  if (!_presence) _presence = node().add<Group>();
  _presence->touchable = !back;  // it may be drawn over the other one, as a reveal is
  if (_blockerImage) {
    Tween::Stop(_blockerImage);
    _blockerImage->setAlpha(back ? 0 : _dimmer);
  }
  Tween::Stop(_presence);
  if (!back) {
    _presence->alpha = 1;
    if (_objectAnimation == Animation::PopIn) popIn();
    return;
  }
  const float seconds = Theme::App().time("pop_out");
  Tween::Fade(_presence, 0, seconds).ease(Ease::InQuad);
  if (_objectAnimation == Animation::PopIn)
    Tween::Scale(node(), node().scale() * scaleAtLast, seconds).ease(Ease::InQuad);
}

static bool draws(const Component& part) {
  const ClassInfo& info = part.info();
  return info.is(Graphic::Info()) || info.is(Group::Info()) || info.is(Crop::Info());
}

static void keepWhatDraws(Node& node) {
  node.name.clear();  // whoever looks for the dialog shall not find its picture
  for (Component* part : std::vector(node.components()))
    if (!draws(*part)) node.remove(*part);
  for (Node* child : node.children()) keepWhatDraws(*child);
}

// The dialog is gone with this frame. What is seen leaving is a picture of it, a copy that does
// nothing but draw.
void ModalBlocker::popOut() {
  if (_objectAnimation != Animation::PopIn || !node().parent()) return;
  const float seconds = Theme::App().time("pop_out");
  Ref<Node> fading = Node::Make("leaving", node().parent());
  fading->setAnchors({0, 0}, {1, 1});
  fading->setSizeDelta({});
  auto& group = fading->add<Group>();
  group.touchable = false;
  Node* picture = node().copy(fading.get(), keepWhatDraws);
  picture->show();
  Tween::Scale(picture, node().scale() * scaleAtLast, seconds).ease(Ease::InQuad);
  Tween::Fade(group, 0, seconds).ease(Ease::InQuad).then([fading] { destroy(fading); });
}

void ModalBlocker::modalClosed() {
  _closing.end();
  _closed.end();
  ShowTopmost();
  if (_listeners) _listeners->animateOut();
  if (auto* image = _blocker ? _blocker->get<Image>() : nullptr) image->touchable = false;
  if (!_blockerImage) return destroy(_blocker);
  if (std::ranges::any_of(openBlockers(), &ModalBlocker::dims)) _blockerImage->setAlpha(0);
  Tween::Fade(_blockerImage, 0, secondsOfFadeOut).then([blocker = _blocker] { destroy(blocker); });
}

void ModalBlocker::tap() {
  if (_modal)
    _modal->leave();
  else
    _blocker->need<Button>().setInteractable(false);
}

void ModalBlocker::clearOut() {
  _dimmer = 0;
  if (auto* image = _blocker->get<Image>()) {
    Tween::Stop(image);  // it may still be fading in
    image->setAlpha(0);
  }
  if (_listeners) _listeners->animateOut();
}
