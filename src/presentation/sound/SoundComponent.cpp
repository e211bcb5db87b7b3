/*
 * Plays a view's sounds for its start, its clicks and its end. create() listens to a button,
 * start() to a toggle, and destroyed() plays the last sound; all of them end in play(), which
 * hands a random clip to the SoundPlayer. Whether onClick is in use is checked when the listeners
 * are added, so clips given to an empty onClick later have no effect on buttons or toggles.
 */
#include "presentation/sound/SoundComponent.h"

#include "base/Random.h"
#include "core/root/Game.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/ui/Button.h"
#include "engine/ui/Toggle.h"
#include "presentation/sound/SoundPlayer.h"

using Sounds = SoundComponent::SoundEventData;

void SoundComponent::describe(Class<SoundComponent>& c) {
  c.field("_onStart", &SoundComponent::onStart).field("_onClick", &SoundComponent::onClick);
  c.field("_onDestroy", &SoundComponent::onDestroy).operation("OnClick", &SoundComponent::OnClick);
}

void Sounds::describe(Class<Sounds>& c) {
  c.field("_clip", &Sounds::clip).field("_clips", &Sounds::clips).field("_volume", &Sounds::volume);
  c.field("_volumes", &Sounds::volumes).field("_required", &Sounds::required);
}

static bool inUse(const std::shared_ptr<Sounds>& sounds) {
  return sounds && sounds->required && !sounds->clips.empty();
}

static void play(const std::shared_ptr<Sounds>& sounds) {
  if (!inUse(sounds) || !SoundPlayer::Singleton)
    return;  // at the end of the app the player may be gone before its views
  auto chosen = size_t(Random::App().whole(0, int(sounds->clips.size())));
  // One index picks both clip and volume, so volumes must be at least as long as clips; at()
  // throws if it is shorter.
  SoundPlayer::Singleton->playSound(sounds->clips[chosen], sounds->volumes.at(chosen));
}

void SoundComponent::create() {
  auto* button = node().get<Button>();
  if (button && inUse(onClick)) button->clicked.listen(this, [this] { OnClick(); });
}

// Toggles only from here on: until now they have taken the state that they are shown with.
void SoundComponent::start() {
  auto* toggle = node().get<Toggle>();
  if (toggle && inUse(onClick)) toggle->changed.listen(this, [this](bool) { OnClick(); });
  if (inUse(onStart)) nextFrame(later(this, [this] { play(onStart); }));
}

void SoundComponent::OnClick() { play(onClick); }
void SoundComponent::destroyed() { play(onDestroy); }
