#include "economy/leagues/SharedEloTierReached.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/SharedItemSwapper.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Resources.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "presentation/counters/Teletype.h"
#include "server/commands/Server.h"

// Here a frame is drawn far larger than anywhere else.
static std::shared_ptr<Sprite> largeFrame(const TypeRow& league) {
  auto large = Resources::Get<Sprite>(league.getString("sprite") + "_large");
  return large ? large : league.getSprite("sprite");
}

// The avatar is a view of its own, which does not hand out its parts.
static Ref<Image> frameOf(const Node& avatar) {
  for (Image* image : avatar.allBelow<Image>())
    if (image->node().name == "frame") return image;
  return nullptr;
}

void SharedEloTierReached::describe(Class<SharedEloTierReached>& c) {
  using T = SharedEloTierReached;
  c.field("avatar", &T::_avatar)
      .field("topText", &T::_topText)
      .field("bottomText", &T::_bottomText);
}

Ref<SharedEloTierReached> SharedEloTierReached::Make(Held<TypeRow> newTier,
                                                     std::function<void()> callback) {
  auto view = FactoryHelpers::create<SharedEloTierReached>("shared/sharedEloTierReached");
  view->_newTier = std::move(newTier);
  view->_callback = std::move(callback);
  view->_avatarView = view->_avatar->node();
  // Above the screen, from where it drops in.
  view->_avatarView->setAnchored({0, 1200});
  view->_avatar->run({Game::Me->id()});
  return view;
}

void SharedEloTierReached::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::Modal);
  // The plain frame lies beneath and holds the picture while the other one is away.
  Ref<Image> frame = frameOf(*_avatarView);
  Ref<Image> plain = frame->node().copy(frame->node().parent())->get<Image>();
  plain->node().setIndex(frame->node().index());
  plain->setSprite(largeFrame(*TypeSelect::Select("elo_tiers", 1)));
  frame->setSprite(largeFrame(*Game::Me->eloTier()));

  Sequence s;
  TweenHelpers::AppendSound(s.append(Tween::AnchoredY(_avatarView, 0, 0.1f)), "stingRankUp");
  s.call(later(this, [this] { _topText->play(localized("New Frame!")); })).wait(1);
  s.call(later(this, [this] { _bottomText->play(_newTier->getString("name")); })).wait(1);
  TweenHelpers::AppendSound(s, "sfxFrameVanish");
  s.append(Tween::Scale(frame->node(), 1.25f, 1)).join(Tween::Fade(frame, 0, 1)).wait(1);
  s.call(later(this, [this, frame] { frame->setSprite(largeFrame(*_newTier)); }));
  TweenHelpers::AppendSound(s, "sfxFrameReverse");
  s.append(Tween::Scale(frame->node(), 1, 1)).join(Tween::Fade(frame, 1, 1));
  s.append(Tween::Fade(plain, 0, 0.1f)).wait(1);
  s.append(Tween::Fade(node().get<Group>(), 0, 0.25f)).then(later(this, [this] { tellServer(); }));
}

// Only now: a celebration that is broken off comes again with the next arrival.
void SharedEloTierReached::tellServer() {
  Server::LobbyEloTierSet(_newTier->id(), later(this, [this](const Held<ServerRequest>&) {
                            destroy(node());
                            if (_callback) _callback();
                          }));
}
