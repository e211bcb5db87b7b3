#pragma once
#include "base/Value.h"
#include "core/dialogs/MonoModal.h"
#include "data/Forward.h"
#include "data/rows/Held.h"

class Button;
class Group;
class MLDisplay;
class MonoTray;
class PolishingTextTween;
class Sequence;
class Teletype;

// Tells how a tournament has ended for the player, and hands over its prize.
class ModalPreviousResults : public MonoModal {
  DESCRIBED(ModalPreviousResults, MonoModal)
 public:
  // For a row of "messages" whose "metadata" has "prize", "eventId", "score" and "rank"; none when
  // the prize is no known tier. When the server does not hand over the prize the dialog closes and
  // the message stays unopened.
  static Ref<ModalPreviousResults> Make(Held<OstrandRow> message);
  void tapContinue();

 private:
  void make(Held<OstrandRow> message, Value data, Held<TypeRow> tier);
  void reveal(const List& leaders);
  void addTrophy(Sequence& s);
  void addSheet(Sequence& s);
  void addFacts(Sequence& s);
  void addPrize(Sequence& s);
  void attachmentOpened(bool taken);
  void endThread();

  Ref<MLDisplay> _mlDisplay;
  Ref<MonoTray> _grid;
  Ref<Group> _container, _rewards, _rankArea, _scoreArea, _buttonContinue;
  Ref<PolishingTextTween> _scoreValue, _rankValue;
  Ref<Teletype> _tierName, _dataValue;
  Ref<Node> _trophySpot, _trophyFrame, _model;
  Ref<Button> _continueButton;
  Held<OstrandRow> _message;
  Held<TypeRow> _tier;
  Value _data;
  int _threads = 2;  // the flight of the prize and the server's reply
  bool _continued = false, _refused = false;
};
