#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/Global.h"
#include "engine/scene/Component.h"

class GameBoardCell;
class Player;
class Tile;
class Turn;
class WordIndex;

// Judges the tiles that the player of the running turn has laid, and knows which words count. The
// static look-ups may come from any thread once the lists are loaded.
class TurnValidation : public Component {
  DESCRIBED(TurnValidation, Component)
 public:
  enum class Dictionaries { SOWPODS, AI };  // what judges the players; what the computer knows
  enum class Orientation { Horizontal, Vertical };
  using Tiles = std::vector<Tile*>;

  // A run of tiles in reading order: from the left or from the top.
  class Word {
   public:
    void append(Tile& tile) { _tiles.push_back(&tile); }
    void prepend(Tile& tile) { _tiles.insert(_tiles.begin(), &tile); }
    const Tiles& tiles() const { return _tiles; }
    int length() const { return int(_tiles.size()); }
    std::string text() const;
    bool isValid() const { return IsWord(text()); }
    int points() const;  // as the board is now: cells multiply only until their tiles are played

   private:
    Tiles _tiles;
  };

  // What one placement spells. It is itself the list of the valid words, the main word first.
  class WordCollection : public std::vector<Word> {
   public:
    explicit WordCollection(Word primaryWord = {});
    void addWord(Word word);

    const Word& primaryWord() const { return _primaryWord; }  // valid or not
    const std::vector<Word>& invalidWords() const { return _invalidWords; }
    bool containInvalid() const { return !_invalidWords.empty(); }
    bool isValidMove() const { return !empty() && !containInvalid(); }
    int points() const;
    const Tiles& playedTiles() const { return _playedTiles; }  // the new ones
    // Those of earlier turns in the valid words.
    const Tiles& extendTiles() const { return _extendedTiles; }
    bool trapped() const;  // a new tile lies on a trap
    void report() const;   // to the server, before it is played

   private:
    Word _primaryWord;
    std::vector<Word> _invalidWords;
    Tiles _playedTiles, _extendedTiles;
  };

  void preTurn(const Turn& turn);
  Tiles getPlacedTiles() const;
  // In one line, without a gap, on a start cell or beside a played tile.
  bool validTilePlacement() const;
  bool validPlacement() const;  // and a forced ghost word is complete
  WordCollection placedWords() const;
  static Word expandFromCell(const GameBoardCell& cell, Orientation orientation);

  void create() override;

  // The texts have one word per line, in capitals; the first is in order already.
  static void LoadDictionary(std::string_view sowpodsText, std::string_view aiText,
                             std::string_view blackList);

  // Searches on other threads name their list; all others go by the active one.
  static inline Global<Dictionaries> DictionaryType{Dictionaries::SOWPODS};
  static const std::vector<std::string>& Dictionary(Dictionaries list = DictionaryType);
  static bool IsWord(std::string_view word, Dictionaries list = DictionaryType);
  // Whether a longer word begins so.
  static bool IsWordPrefix(std::string_view prefix, Dictionaries list = DictionaryType);
  // 2: a word, 1: the beginning of one, 0: neither.
  static int IsWordOrWordPrefix(std::string_view word, Dictionaries list = DictionaryType);
  // Every word of at least that length that these letters can spell, each used once. Reads the
  // whole list, which takes a fraction of a frame; building the index for it would take many.
  static std::vector<std::string> FindAllWords(std::string_view letters, int minLength,
                                               Dictionaries list = DictionaryType);
  // For searches; built when it is first asked for. GrowIndex does a few milliseconds of that, and
  // answers false once it is done.
  static const WordIndex& Index(Dictionaries list);
  static bool GrowIndex(Dictionaries list);

 private:
  static void RemoveWords(std::vector<std::string>& target, std::string_view blackList);

  Ref<Player> _currentPlayer;
  static inline Global<std::vector<std::string>> _DictionarySowpods, _DictionaryAI, _rude;
};
