#pragma once
#include <deque>

#include "engine/scene/Node.h"

class ClubBoardSlots;
class ClubTileConverter;
class ClubTileShuffle;
class ClubTileSlot;
class SharedClubBoardDiscard;
class SharedClubBoardGift;
class Text;

class SharedClubTileSlot : public Component {
  DESCRIBED(SharedClubTileSlot, Component)
 public:
  static Ref<SharedClubTileSlot> Make();

  Ref<ClubTileSlot> slot;
};

// The tray of the hand, with what stands beside it. It lies in the world, under the club panel's
// markers.
class SharedClubBoardTiles : public Component {
  DESCRIBED(SharedClubBoardTiles, Component)
 public:
  static Ref<SharedClubBoardTiles> Make(ClubBoardSlots& slots);

  const Ref<ClubTileConverter>& convertor() const { return _convertor; }
  const Ref<SharedClubBoardDiscard>& discard() const { return _discard; }
  const Ref<SharedClubBoardGift>& gift() const { return _gift; }

  void addSharedSlots(std::deque<ClubTileSlot>& slots);
  void init();       // for each main screen
  void animateIn();  // takes place and size that the panel has room for
  void show();
  void hide();
  void tapShuffle();

 private:
  void slide(bool away);
  void showWhetherEmpty();

  ClubBoardSlots* _slots = nullptr;
  Ref<Node> _slotHolder;
  float _span = 6.2f;  // from the first slot to the last
  Ref<ClubTileConverter> _convertor;
  Ref<SharedClubBoardDiscard> _discard;
  Ref<SharedClubBoardGift> _gift;
  Ref<ClubTileShuffle> _shuffle;
  std::vector<Ref<Node>> _whileEmpty;  // what shows only then
  Ref<Text> _whyEmpty;
};
