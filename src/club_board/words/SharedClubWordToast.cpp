/*
 * Presents a played word as a toast that slides in, stays a while and leaves. make() picks the
 * state by the sender, hands the data to the dispatcher and then waits for its turn through
 * ToastTurn; sound, slide and timer start only there. goDown() ends it by destroying the node and
 * running the callback.
 */
#include "club_board/words/SharedClubWordToast.h"

#include "base/Numbers.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CanvasManager.h"
#include "core/canvas/TransformExtensions.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/ToastTurn.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/socket/SocketManager.h"

// Both are negated on use: the container slides to y -272 and back to y 10.
static constexpr float toastShownAt = 272, toastRestsAt = -10;

void SharedClubWordToast::describe(Class<SharedClubWordToast>& c) {
  c.field("_container", &SharedClubWordToast::_container)
      .field("_likeArea", &SharedClubWordToast::_likeArea);
  c.operation("tapLike", &SharedClubWordToast::tapLike).states<StateEmpty, StateLike, StateLiked>();
}

Ref<SharedClubWordToast> SharedClubWordToast::Make(const std::string& senderId, int points,
                                                   const std::string& text, Action callback) {
  auto toast = FactoryHelpers::create<SharedClubWordToast>("shared/sharedClubWordToast");
  toast->_senderId = senderId;
  toast->_callback = std::move(callback);
  toast->make(points, text);
  return toast;
}

void SharedClubWordToast::make(int points, const std::string& text) {
  // An empty sender counts as the player himself, so his avatar is shown and the like area is
  // hidden.
  const bool own = _senderId.empty() || _senderId == Game::Me->id();
  if (own)
    toState<StateEmpty>();
  else
    toState<StateLike>();
  _likeArea->show(!own);
  node().need<TieInDispatcher>().dispatch(
      std::make_shared<TieInDataSource>(Map{{"avatar", own ? Game::Me->id() : _senderId},
                                            {"body", text},
                                            {"points", Numbers::Grouped(points)}}));
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
  node().need<ToastTurn>().await(later(this, [this] {
    SoundPlayer::PlaySound("sfxToastSound");
    Tween::AnchoredY(_container, -toastShownAt, 1);  // it comes from above
    // Counted from the start of the slide, which takes 1, so the toast stands still for about 2.
    after(3, [this] { goDown(); });
  }));
}

void SharedClubWordToast::goDown() {
  Tween::AnchoredY(_container, -toastRestsAt, 1).then(later(this, [this] {
    destroy(node());
    if (_callback) _callback();
  }));
}

void SharedClubWordToast::tapLike() {
  // Only StateLike lets a tap through, and that tap leaves the state, so a second one sends
  // nothing.
  if (!state<StateLike>()) return;
  SocketManager::P2PSendMessage(_senderId, "NJ");
  toState<StateLiked>();
}
