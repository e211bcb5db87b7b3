/*
 * Shows one item of a cost or a payout, flies it to its counter and explains it on a tap. setToken
 * has to come first: it finds the item's design row and keeps the picture, model, sound and amount
 * that atob and the getters use later. It also tells puzzle pieces apart, which doAtoB sends to a
 * scene of their own instead of the usual flight.
 */
#include "economy/rewards/ChickletMLToken.h"

#include "core/canvas/CameraFinder.h"
#include "core/dialogs/ModalMessage.h"
#include "data/binding/TieInDispatcher.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "economy/puzzles/SharedPuzzleExchange.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "economy/rewards/ObserverPause.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/sound/SoundPlayer.h"
#include "spells/collection/ModalSpellRarityInfo.h"

static constexpr int firstSpellRarity = 10, lastSpellRarity = 12;  // currencies

void ChickletMLToken::describe(Class<ChickletMLToken>& c) {
  c.field("_aToBFrom", &ChickletMLToken::_aToBFrom).field("_letter", &ChickletMLToken::_letter);
  c.operation("doAtoB", &ChickletMLToken::doAtoB).operation("tapMe", &ChickletMLToken::tapMe);
}

// A piece of a puzzle has no row of its own: its key names collection, place and event.
Held<TypeRow> ChickletMLToken::designRow() {
  const Map& data = _token->data();
  // Tokens of type "row" carry their key inside data, the others in rowKey.
  const Value& key = data["type"].text() == "row" ? data["data"]["type"] : data["rowKey"];
  _isPuzzlePiece = data["type"].text() != "row" && data["rowSet"].text() == "collection_pieces";
  if (!_isPuzzlePiece) return TypeSelect::Select(data["rowSet"].text(), key);
  // A key of "12|4|7" gives collection 12, place 4 and event 7. The row returned is then that of
  // the collection, not of the piece.
  std::sscanf(textForm(key).c_str(), "%d|%d|%d", &_collectionType, &_index, &_eventKey);
  return TypeSelect::Select("collections", _collectionType);
}

// A missing row or column gives an empty text, so callers need not check _type first.
static std::string textOf(const Held<TypeRow>& row, std::string_view column) {
  return row && row->has(column) ? row->getString(column) : "";
}

void ChickletMLToken::setToken(Held<OstrandMLLeaf> token) {
  _token = std::move(token);
  // This must come before picture and model are chosen, since designRow also sets _isPuzzlePiece.
  _type = designRow();
  _amount = _token->target();
  constexpr int puzzleTokens = SharedPuzzleExchange::PuzzlePieceCurrencyId;
  // A piece takes the picture of the puzzle currency, because its design row describes the whole
  // collection.
  _sprite =
      textOf(_isPuzzlePiece ? TypeSelect::Select("currencies", puzzleTokens) : _type, "sprite");
  _model = _isPuzzlePiece ? "" : textOf(_type, "model");
  _aToBSfx = textOf(_type, "atob_sfx");
  if (!_type) _sprite = "icons/reward/package";  // the server is ahead of the tables here
  auto source = std::make_shared<TieInDataSource>(_type);
  if (_token->data()["rowSet"].text() == "letter_tiles") {
    _sprite = "sprites/icons/icon_clubTile_blank";
    std::string letter = textOf(_type, "letter");
    source->set("tileText", letter);
    if (_letter) {
      _letter->node().show();
      _letter->setText(letter);
    }
  }
  source->set("sprite", _sprite).set("amount", _amount).set("canAfford", _token->canAfford());
  // A row with a counted text gets the amount worked into its name; others keep the plain name.
  const std::string counted = textOf(_type, "counted");
  source->set("name",
              counted.empty() ? textOf(_type, "name") : Localization::Localize(counted, {_amount}));
  node().need<TieInDispatcher>().dispatch(source);
}

std::string ChickletMLToken::aToBReceiver() const { return textOf(_type, "atob_receiver"); }

// What has no counter of its own flies to the button that leads into a match.
void ChickletMLToken::atob(std::function<void()> callback, float duration, float increment) {
  std::string receiver = aToBReceiver();
  if (receiver.empty()) receiver = "buttonPlay";
  // An amount of 250 flies as ten pictures, one of 3 as three.
  const int amount = int(std::min(10.0, _amount));
  // Holds a copy of the sound and not the token, so a landing does not need this view to exist
  // still.
  auto landed = [sound = _aToBSfx](Ref<Node> art) {
    if (!sound.empty()) SoundPlayer::PlaySound(sound);
    destroy(art);
  };
  Sequence flight;
  if (_model.empty()) {
    ABAnimation::Burst_Sprite(flight, ABAnimation::Anim_ArcUp, _sprite, _aToBFrom, receiver, amount,
                              duration, increment, landed);
  } else {
    Ref<Camera> from = CameraFinder::UI(), to = CameraFinder::Overlay();
    ABAnimation::Burst_Model(flight, ABAnimation::Anim_PopFly3D, _model, {_aToBFrom, from, to},
                             {receiver, from, to}, amount, duration * 2, increment, landed);
  }
  // Nothing opens by itself under what still flies.
  flight.then([callback = std::move(callback), goOn = pauseObservers()] {
    // The observers were paused when the flight was built. They go on only after the callback, so
    // its work is done before anything else may open.
    if (callback) callback();
    goOn();
  });
}

void ChickletMLToken::doAtoB() {
  if (_isPuzzlePiece)
    return SharedPuzzleExchange::MakeAnimationOnly({}, _collectionType, _index, _eventKey);
  atob({}, 1, 0.1f);
}

void ChickletMLToken::explain() const {
  const Map& data = _token->data();
  if (data["type"].text() != "cell" || !_type) return;
  if (data["rowSet"].text() == "spell_packs") {
    const Value drops = _type->getJsonList("drop_data");
    // Negative amounts count as none: drops of 3, 2 and -1 make 5 spells.
    int spells = 0;
    for (const Value& drop : drops.list())
      spells += std::max(0, drop["amount"].toInt().value_or(0));
    ModalMessage::Make(localized("A package with {0} {0:spell|spells}.", {spells}),
                       _type->getOML("display_ml"), false);
  }
  if (data["rowSet"].text() != "currencies") return;
  // Spells to be dealt explain themselves by showing which ones there are.
  const bool isToBeDealt = _type->id() >= firstSpellRarity && _type->id() <= lastSpellRarity;
  // Currencies 10 to 12 stand for rarities 1 to 3, so 11 opens rarity 2. Inside the dialog of
  // received items they show their plain description instead.
  if (isToBeDealt && !node().above<ModalItemsReceived>())
    ModalSpellRarityInfo::Make(_type->id() - firstSpellRarity + 1);
  else
    ModalMessage::Make(_type->getString("description"));
}

void ChickletMLToken::tapMe() {
  if (!_token) return;
  explain();
  // The shop hears of the tap even when explain had nothing to show.
  if (auto* shop = node().above<IShop>()) shop->tokenWasTapped();
}
