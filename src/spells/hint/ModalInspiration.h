#pragma once
#include <string>
#include <vector>

#include "core/dialogs/MonoModal.h"

class ChickletInspirationAddition;
class MonoTray;
class Player;
class Scroll;
class Text;

// Every word that some letters can spell, with one more letter if the player likes.
class ModalInspiration : public MonoModal {
  DESCRIBED(ModalInspiration, MonoModal)
 public:
  static Ref<ModalInspiration> Make(const std::string& letters, int minLength);
  static void MakeForHand();  // in a match, unless it is open already

  void setLetter(ChickletInspirationAddition& item);
  void clearLetter();
  void tapHelp();
  void close() override;
  void frame() override;

 private:
  void make(const std::string& letters, int minLength);
  void determineWords();
  void writeFrom(size_t firstLine);
  float lineHeight() const;
  void choose(ChickletInspirationAddition* item);

  std::vector<std::vector<std::string>> _columns;
  std::vector<Ref<Text>> _words;  // of each column, from this line on:
  size_t _firstLine = 0;
  Ref<Node> _noOptions, _rules;
  Ref<Scroll> _scroll;
  Ref<MonoTray> _extraGrid;
  Ref<ChickletInspirationAddition> _focus;
  std::string _letters, _bonusLetter;
  int _minLength = 2;
  Ref<Player> _player;  // only in a match
};
