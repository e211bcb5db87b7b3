#pragma once

#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"
#include "core/root/User.h"
#include "data/Forward.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/rows/OstrandRow.h"

class MonoTray;
class Text;

// Gives one of the player's club tiles or puzzle pieces to somebody.
class ModalGiftQuickPick : public MonoModal {
  DESCRIBED(ModalGiftQuickPick, MonoModal)
 public:
  enum GiftingType { PuzzlePiece = 1, LetterTile = 2 };  // rows of the design table "gifting"

  // The piece with that number is marked and scrolled to; -1: none.
  static Ref<ModalGiftQuickPick> Make(const std::string& userId, int puzzleIndex);

  const Held<User>& who() const { return _who; }
  void send(int giftingType, const std::string& rowKey, int amount);

 private:
  void showRecipient();
  void fill(int puzzleIndex);

  Ref<MonoTray> _giftTray;
  Held<User> _who;
};

class ChickletGiftQuickPick : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletGiftQuickPick, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapSend();

 private:
  struct StateClubTile : MonoState {};
  struct StatePuzzledPiece : MonoState {};

  void showPiece();

  Ref<Text> _title, _text;
  Ref<Node> _holder;
  Held<OstrandRow> _row;
};
