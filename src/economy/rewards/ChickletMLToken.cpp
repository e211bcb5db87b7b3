#include "economy/rewards/ChickletMLToken.h"

#include "core/canvas/CameraFinder.h"
#include "data/binding/TieInDispatcher.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/sound/SoundPlayer.h"

void ChickletMLToken::describe(Class<ChickletMLToken>& c) {
  c.field("_aToBFrom", &ChickletMLToken::_aToBFrom).field("_letter", &ChickletMLToken::_letter);
  c.operation("doAtoB", &ChickletMLToken::doAtoB);
}

Held<TypeRow> ChickletMLToken::designRow() const {
  const Map& data = _token->data();
  const Value& key = data["type"].text() == "row" ? data["data"]["type"] : data["rowKey"];
  return TypeSelect::Select(data["rowSet"].text(), key);
}

static std::string textOf(const TypeRow& row, std::string_view column) {
  return row.has(column) ? row.getString(column) : "";
}

void ChickletMLToken::setToken(Held<OstrandMLLeaf> token) {
  _token = std::move(token);
  _type = designRow();
  _amount = _token->target();
  _sprite = textOf(*_type, "sprite");
  _model = textOf(*_type, "model");
  _aToBSfx = textOf(*_type, "atob_sfx");
  auto source = std::make_shared<TieInDataSource>(_type);
  if (_token->data()["rowSet"].text() == "letter_tiles") {
    _sprite = "sprites/icons/icon_clubTile_blank";
    std::string letter = textOf(*_type, "letter");
    source->set("tileText", letter);
    if (_letter) {
      _letter->node().show();
      _letter->setText(letter);
    }
  }
  source->set("sprite", _sprite).set("amount", _amount).set("canAfford", _token->canAfford());
  source->set("name", textOf(*_type, "name"));
  node().need<TieInDispatcher>().dispatch(source);
}

void ChickletMLToken::atob(std::function<void()> callback, float duration, float increment) {
  std::string receiver = textOf(*_type, "atob_receiver");
  if (receiver.empty()) receiver = "buttonPlay";
  const int amount = int(std::min(10.0, _amount));
  auto landed = [sound = _aToBSfx](Ref<Node> art) {
    if (!sound.empty()) SoundPlayer::PlaySound(sound);
    destroy(art);
  };
  Sequence flight;
  if (_model.empty()) {
    ABAnimation::Burst_Sprite(flight, ABAnimation::Anim_ArcUp, _sprite, _aToBFrom, receiver, amount, duration,
                              increment, landed);
  } else {
    Ref<Camera> from = CameraFinder::UI(), to = CameraFinder::Overlay();
    ABAnimation::Burst_Model(flight, ABAnimation::Anim_PopFly3D, _model, {_aToBFrom, from, to}, {receiver, from, to},
                             amount, duration * 2, increment, landed);
  }
  if (callback) flight.then(std::move(callback));
}
