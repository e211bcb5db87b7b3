/*
 * Announces the second turn without holding it up: the callback runs before the banner is filled
 * and is not passed to Banner::Play, unlike in SharedPreRound. The text is therefore asked for
 * only after the callback has returned.
 */
#include "match_screen/banners/SharedPreTurn.h"

#include "base/Log.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "match_screen/banners/Banner.h"

void SharedPreTurn::describe(Class<SharedPreTurn>& c) {
  c.field("_burst", &SharedPreTurn::_burst).field("_ambiance", &SharedPreTurn::_ambiance);
  c.field("_text", &SharedPreTurn::_text);
}

Ref<SharedPreTurn> SharedPreTurn::Make(std::function<void()> callback) {
  Log::Debug("FAL");
  auto banner = Banner::Make<SharedPreTurn>("shared/sharedPreTurn");
  // An empty std::function throws when called, and the default argument is empty.
  if (callback) callback();
  banner->make();
  return banner;
}

void SharedPreTurn::make() {
  _text->setText(Banner::WhoseTurn(2));
  Banner::ShowAmbiance(*_ambiance);
  Banner::Play(node(), Banner::Sting()
                           .append(Banner::PopIn(_text->node()))
                           .join(Banner::PopIn(*_burst))
                           .wait(0.5f)
                           .append(Banner::PopOut(_text->node()))
                           .join(Banner::PopOut(*_burst))
                           .append(Tween::Scale(_ambiance, 0, 0.25f)));
}
