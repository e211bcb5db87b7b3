#pragma once
#include "club_board/board/ClubBoardSlots.h"
#include "core/machines/MonoStateMachine.h"
#include "data/texts/LocalizationLoader.h"

class ClubBoardFactory;
class ClubBoardLoader;
class ClubBoardMotor;
class SharedClubBoard;
class SharedClubBoardBackground;
class SharedClubBoardDiscard;
class SharedClubBoardGift;

// The app's mirror of the board that a club fills together, and the player's hand. It is built once
// and kept through scene loads; each main screen takes it up with init(), unless the player speaks
// another language by then.
class ClubBoard : public MonoStateMachine {
  DESCRIBED(ClubBoard, MonoStateMachine)
 public:
  class StateCreation;
  class StateLoading;
  class StateBoard;
  class StatePostBoard;  // a cleared board is celebrated before the next one comes

  const int language = LocalizationLoader::MyLanguage();  // of its labels, which are made once
  int rows = 0, cols = 0;
  // By column, then by row; the factory's work.
  std::vector<std::vector<std::shared_ptr<ClubBoardCell>>> cells;
  std::vector<std::shared_ptr<ClubTile>> tiles;  // each is in one of the next two
  std::vector<ClubTile*> tilesHand, tilesBoard;
  std::shared_ptr<ClubBoardSlots> slots;

  Ref<ClubBoardLoader> loader;
  Ref<ClubBoardMotor> motor;
  Ref<SharedClubBoard> sharedClubBoard;
  Ref<SharedClubBoardBackground> clubBoardBackground;
  Ref<SharedClubBoardDiscard> clubBoardDiscard;
  Ref<SharedClubBoardGift> clubBoardGift;

  Event<> onBoardCreationComplete;

  ClubBoardCell* getCell(int col, int row) const;  // none outside the grid
  std::vector<ClubTile*> getPlacedTiles() const;   // those of the hand that lie on cells

  ClubTile& addTileHand(int letterId);  // the caller places both
  ClubTile& addTileBoard(int letterId, int userId);
  void submit(ClubTile& tile);
  void discardTile(ClubTile& tile);
  void doGift(ClubTile& tile);

  void build(int boardType);  // a row of "gameboards_club"
  bool built() const;
  bool playable() const;
  void init();
  void joinClub() { load(); }
  void sync();      // fetches what other members have laid
  void centered();  // the club panel has come to rest
  void enable();
  void disable();

 private:
  void load();
  void currentBoardChanged();
  void removeListeners();

  Ref<ClubBoardFactory> _factory;
  Subscription _boardChanged, _reloading;
};
