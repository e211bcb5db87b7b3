/*
 * Tells whose time ran out in a banner that pops in with a sound, waits and pops out, after which
 * Banner::Play() destroys it and runs the callback.
 */
#include "match_screen/banners/SharedOutOfTime.h"

#include "core/helpers/TweenHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "match/players/Player.h"
#include "match/turns/Turn.h"
#include "match_screen/banners/Banner.h"

void SharedOutOfTime::describe(Class<SharedOutOfTime>& c) {
  c.field("_text", &SharedOutOfTime::_text);
}

Ref<SharedOutOfTime> SharedOutOfTime::Make(const Turn& turn, std::function<void()> callback) {
  auto banner = Banner::Make<SharedOutOfTime>("shared/sharedOutOfTime");
  banner->make(turn, std::move(callback));
  return banner;
}

void SharedOutOfTime::make(const Turn& turn, std::function<void()> callback) {
  const Held<User>& who = turn.player().who();
  const bool isMe = who == *Game::Me;
  _text->setText(isMe ? localized("You ran out of time")
                      : localized("{0} ran out of time", {who->name()}));
  Sequence steps;
  // The two pops take half a second each, which with the wait of two makes three seconds, besides
  // whatever the sound step adds.
  steps.append(Banner::PopIn(node()));
  TweenHelpers::AppendSound(steps, "stingOutOfTime").wait(2).append(Banner::PopOut(node()));
  Banner::Play(node(), steps, std::move(callback));
}
