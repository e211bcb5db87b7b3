#pragma once
#include <array>
#include <vector>

#include "engine/scene/Node.h"

class Button;
class Group;
class Panel;
class PolishingTextTween;
class SharedPanelClub;

// The five buttons at the foot of the main screen, and the panels between which they slide.
class SharedMainNavigator : public Component {
  DESCRIBED(SharedMainNavigator, Component)
 public:
  enum Index { Shop, Spells, Play, Friends, Club };
  enum class SwipeDirection { Left, Right };  // of the finger

  Event<> onOpenClub, onLeaveClub;

  static Ref<SharedMainNavigator> Make();
  void make();

  void toIndex(int index);
  void toShopCategory(int categoryId);
  void swiped(SwipeDirection direction);
  void tapShop() { toIndex(Shop); }
  void tapSpells() { toIndex(Spells); }
  void tapPlay() { toIndex(Play); }
  void tapFriends() { toIndex(Friends); }
  void tapClub() { toIndex(Club); }

  Ref<Node> currentPanel() const;
  int currentPanelIndex() const { return _index; }
  Ref<SharedPanelClub> clubPanel() const;  // none before the first visit

  void start() override;

 private:
  static Ref<Panel> MakePanel(int index);
  void highlight(int index, float alpha);
  void slide(Panel* from, Panel& to, float side);
  void timeout();
  void updateClubCounter();
  void unlockClub();

  Ref<Button> _clubButton;
  Ref<PolishingTextTween> _clubCounterText;
  Ref<Group> _clubCounter;
  std::vector<Ref<Group>> _highlights;  // one for each panel
  std::array<Ref<Panel>, 5> _panels;
  int _index = -1;
  int _timeoutCount = 0;  // changes of panel that have not settled
};
