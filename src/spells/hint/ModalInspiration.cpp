/*
 * Finds the words for a set of letters and shows them in columns that scroll together.
 * determineWords() searches, sorts and deals them out to _columns, and writeFrom() puts the lines
 * near the view into the texts; frame() calls it again when the scroll has moved by a line.
 * Picking an extra letter or getting other tiles starts the search afresh. In a match _player is
 * set, and opening and closing are announced through the SocketQueue; elsewhere it stays null.
 */
#include "spells/hint/ModalInspiration.h"

#include <algorithm>
#include <cmath>

#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SettingHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Scroll.h"
#include "engine/ui/Text.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/events/SocketQueue.h"
#include "match/players/LocalPlayerManager.h"
#include "match/words/TurnValidation.h"
#include "spells/dialogs/ChickletInspirationAddition.h"

static constexpr float listMargin = 24;
static constexpr int spareLines = 2;  // above and below, for a list that glides

// Locked tiles are left out. The letters keep the order of the hand, so the same tiles in another
// order give a different string.
static std::string freeLetters(const Player& player) {
  std::string letters;
  for (const Tile* tile : player.tilesInHand())
    if (!tile->isLocked()) letters += tile->text();
  return letters;
}

void ModalInspiration::describe(Class<ModalInspiration>& c) {
  c.field("words", &ModalInspiration::_words).field("noOptions", &ModalInspiration::_noOptions);
  c.field("extraGrid", &ModalInspiration::_extraGrid).field("_rules", &ModalInspiration::_rules);
  c.field("_scroll", &ModalInspiration::_scroll).operation("tapHelp", &ModalInspiration::tapHelp);
}

Ref<ModalInspiration> ModalInspiration::Make(const std::string& letters, int minLength) {
  auto dialog = openDialog<ModalInspiration>("modal/modalInspiration");
  dialog->make(letters, minLength);
  return dialog;
}

void ModalInspiration::MakeForHand() {
  // pay() opens the list half a second after the payment, and a tap in StatePaid may have opened
  // it by then.
  if (!Scene::First<ModalInspiration>())
    Make(freeLetters(Context::Get<LocalPlayerManager>()->lowerPlayer()), 2);
}

void ModalInspiration::make(const std::string& letters, int minLength) {
  _letters = letters;
  _minLength = minLength;
  determineWords();
  _extraGrid->fillWith(TypeSelect::Select("letter_tiles")->where("language", "=", 1));
  Ref<LocalPlayerManager> players = Context::Get<LocalPlayerManager>();
  // Without a LocalPlayerManager there is no match: the words are shown, but nothing is sent and
  // no tiles are watched.
  if (!players) return;
  _player = players->lowerPlayer();
  Context::Get<SocketQueue>()->send(SocketQueue::EventCode::InpsireOpened, _player->playerId(),
                                    false);
  // New ones, or those that a spell of the opponent has exchanged.
  TileMediator::OnTilePlacedInCellOrSlot->listen(this, [this](Tile&) {
    // The new letters are stored and the old ones returned in one step. Comparing them spares a
    // new search, and a jump back to the top, when a placed tile changes nothing.
    const std::string former = std::exchange(_letters, freeLetters(*_player));
    if (former != _letters) determineWords();
  });
}

void ModalInspiration::close() {
  // A second call while the dialog is closing must not send the closing event again.
  if (closing()) return;
  MonoModal::close();
  if (_player)
    Context::Get<SocketQueue>()->send(SocketQueue::EventCode::InpsireClosed, _player->playerId(),
                                      false);
}

void ModalInspiration::determineWords() {
  // The extra letter is simply one more letter to search with: "CAT" and "S" give "CATS". With
  // none picked it is an empty string.
  auto found = TurnValidation::FindAllWords(_letters + _bonusLetter, _minLength);
  // Longer words come first, and words of equal length are in alphabetical order.
  std::ranges::sort(
      found, [](auto& a, auto& b) { return a.size() == b.size() ? a < b : a.size() > b.size(); });
  _noOptions->show(found.empty());
  _rules->show(!found.empty());
  // The count is rounded, not rounded up: for 3 columns, 10 words give 3 per column and 11 give 4.
  // A single word would give 0, so at least 1 is kept for the division below.
  const auto perColumn =
      size_t(std::max(1.0, std::nearbyint(double(found.size()) / double(_words.size()))));
  _columns.assign(_words.size(), {});
  // What is left over goes to the last column: 10 words are dealt out as 3, 3 and 4, and 11 as 4,
  // 4 and 3.
  for (size_t i = 0; i < found.size(); ++i)
    _columns[std::min(i / perColumn, _columns.size() - 1)].push_back(std::move(found[i]));
  // No middle column is longer than the first, and only the last takes leftovers, so these two are
  // enough to find the greatest length.
  const size_t lines = std::max(_columns.front().size(), _columns.back().size());
  _scroll->stop();
  _scroll->content->setSizeDelta({0, float(lines) * lineHeight() + 2 * listMargin});
  _scroll->content->setAnchored({});  // the longest words are at the top
  writeFrom(0);
}

// Measured on the first text and used for all columns, so they must share font and size. The
// content's height, the first line and the texts' positions all rest on it.
float ModalInspiration::lineHeight() const {
  return _words[0]->fontSize() * Theme::App().fonts.at(_words[0]->style().font).line;
}

void ModalInspiration::frame() {
  MonoModal::frame();
  const auto first =
      size_t(std::max(0.0f, _scroll->content->anchored().y / lineHeight() - spareLines));
  if (first != _firstLine) writeFrom(first);
}

// Only what is in view is written: setting thousands of words would take many frames.
void ModalInspiration::writeFrom(size_t firstLine) {
  _firstLine = firstLine;
  // A view 400 high with lines of 20 gets 20 + 4 + 1 = 25 lines; the last one covers lines that
  // are cut at the edges.
  const size_t end =
      firstLine + size_t(_scroll->node().height() / lineHeight()) + 2 * spareLines + 1;
  for (size_t i = 0; i < _columns.size(); ++i) {
    std::string text;
    // A column that ends before firstLine skips the loop and gets an empty text, which clears what
    // it showed before.
    for (size_t line = firstLine; line < std::min(end, _columns[i].size()); ++line)
      text += (text.empty() ? "" : "\n") + _columns[i][line];
    _words[i]->setText(std::move(text));
    Node& view = _words[i]->node();
    view.setAnchored({view.anchored().x, -listMargin - float(firstLine) * lineHeight()});
  }
}

void ModalInspiration::setLetter(ChickletInspirationAddition& item) { choose(&item); }
void ModalInspiration::clearLetter() { choose(nullptr); }

void ModalInspiration::choose(ChickletInspirationAddition* item) {
  // Only the item picked before is told to leave its state; the new one is just remembered. A null
  // item removes the extra letter.
  if (_focus) _focus->toState<ChickletInspirationAddition::StateNotFocus>();
  _focus = item;
  _bonusLetter = item ? item->lastDataSource()->getString("letter") : "";
  determineWords();
}

void ModalInspiration::tapHelp() {
  // In a match this must agree with the 2 that MakeForHand() passes; elsewhere the length comes
  // from the settings.
  const int shortest = _player ? 2 : SettingHelpers::settingInt(Setting::ClubHintWordMin);
  const std::string words =
      shortest == 2
          ? localized("These are all the words you can make with your current tiles.")
          : localized("These are all the {0}+ letter words you can make with your current tiles.",
                      {shortest});
  const std::string more =
      localized("You may pick up to 1 additional letter to see additional possible words.");
  const std::string price =
      _player
          ? localized(
                "It costs one Inspire Credit per turn to view this list.  You can view this list "
                "as many times as you want on a turn and will only be charged once.")
          : localized(
                "It costs one Inspire Credit to view this list and your credit lasts until you "
                "submit your next Club Word. You can view this list as many times as you want for "
                "each submission and you will only be charged once.");
  ModalMessage::Make(words + "\n\n" + more + "\n\n" + price);
}
