/*
 * Shows the start as a bar that grows with the layers of BootStrap, and a second bar while an
 * archive is fetched. Make has to come before OnBegin, because the number of layers is read at
 * that event. From then on events move the bars, until dispose ends the subscriptions, fades the
 * screen out and removes it once the main bar is full.
 */
#include "main_screen/welcome/SharedLoading.h"

#include <algorithm>

#include "core/assets/AssetBundleLoader.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/root/Game.h"
#include "data/binding/TieInDispatcher.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "main_screen/settings/ModalSupport.h"
#include "main_screen/welcome/BootStrap.h"
#include "presentation/scenery/SharedNightSky.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/start/Config.h"

void SharedLoading::describe(Class<SharedLoading>& c) {
  c.field("_bar", &SharedLoading::_bar).field("_fileMask", &SharedLoading::_fileMask);
  c.field("_fileBar", &SharedLoading::_fileBar).field("_bird", &SharedLoading::_bird);
  c.operation("tapHelp", &SharedLoading::tapHelp);
}

Ref<SharedLoading> SharedLoading::Make() {
  auto screen = FactoryHelpers::create<SharedLoading>("shared/SharedLoading");
  return screen ? screen->make() : nullptr;
}

// One bar for the start as a whole, another one for the archive that is being fetched.
SharedLoading* SharedLoading::make() {
  SharedNightSky::Make();
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"version", localized("Version {0}", {Config::FullVersion()})}}));

  _bar->setFill(0);
  _begin = BootStrap::OnBegin->add(this, [this] { setProgressRate(); });
  _layer = BootStrap::OnLayerComplete->add(this, [this] { progress(); });

  _fileBar->show(false);
  _fileMask->setFill(0);
  _started = AssetBundleLoader::OnBundleDownloadStarted->add(this, [this](const std::string&) {
    _fileBar->show(true);
    _fileMask->setFill(0);
  });
  _progressed = AssetBundleLoader::OnBundleDownloadProgress->add(
      this, [this](float part) { _fileMask->setFill(part); });
  _completed = AssetBundleLoader::OnBundleDownloadCompleted->add(
      this, [this](const std::string&) { _fileBar->show(false); });
  return this;
}

void SharedLoading::setProgressRate() {
  // One reading is enough, and it has to be this early: layerCount leaves out layers that have
  // started, so only before the first does it give the total.
  _begin.end();
  _steps = BootStrap::Singleton->layerCount();
}

// The bar is full before the last layer begins, since the screen goes then.
void SharedLoading::progress() {
  ++_curProgress;
  // The step before may still be running and would pull the bar towards its old target.
  Tween::Stop(_bar);
  // With six layers the first four events lead to 1/6, 2/6, 3/6 and 4/6, and the fifth fills the
  // bar. The max in the other branch prevents a division by zero.
  if (_curProgress == _steps - 1)
    Tween::Fill(_bar, 1, 0.35f);
  else
    Tween::Fill(_bar, std::min(1.0f, float(_curProgress) / float(std::max(_steps, 1))), 0.25f);
}

// Follows the tween in each frame, not just at each layer. Two equal anchors pin the bird to one
// point, (0.5, 0.5) when the bar is half full.
void SharedLoading::frame() { _bird->setAnchors({_bar->fill(), 0.5f}, {_bar->fill(), 0.5f}); }

// Called when the game is ready, maybe before the bar has filled.
void SharedLoading::dispose() {
  for (Subscription* subscription : {&_layer, &_started, &_progressed, &_completed})
    subscription->end();
  auto* group = node().get<Group>();
  // While it fades it must not catch taps meant for the screen beneath.
  group->touchable = false;
  Tween::Fade(group, 0, 0.2f).ease(Ease::Linear).then(later(this, [this] { goWhenFull(); }));
}

void SharedLoading::goWhenFull() {
  // Looks again every 0.05 seconds. The tween to 1 has to be under way before dispose, since no
  // layer event moves the bar after that.
  if (_bar->fill() < 1) {
    after(0.05f, [this] { goWhenFull(); });
    return;
  }
  SoundPlayer::PlaySound("sfxLoadingDone");
  destroy(node());
}

void SharedLoading::tapHelp() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::Modal);  // below the dialog
  nextFrame([] { ModalSupport::Make(); });
}
