#pragma once
#include "core/machines/MonoStateMachine.h"

class Group;
class Image;
class PolishingTextTween;
class Text;

// A button that is either for information or for going back: each state shows its object.
class ClubInfoButtonMachine : public MonoStateMachine {
  DESCRIBED(ClubInfoButtonMachine, MonoStateMachine)
 public:
  class StateInfo : public MonoState {};
  class StateBack : public MonoState {};
  class StateIdle : public MonoState {};
};

// A bar with the club's score and the tiles on its board, for screens that show the board without
// the club panel.
class SharedClubBoardTopBar : public MonoStateMachine {
  DESCRIBED(SharedClubBoardTopBar, MonoStateMachine)
 public:
  class StateHidden;
  class StateActive;
  class InfoButtonState;  // these four are of the machine of its info button
  class StateInfoButton;
  class StateBackButton;
  class StateHide;

  Event<> onClose;

  static Ref<SharedClubBoardTopBar> Make(int boardType);  // hidden at first

  void show();
  void hide();
  void setTileCount(int count);
  void tapClose() { onClose(); }
  void tapBoardInfo();

 private:
  Ref<PolishingTextTween> _scoreText, _tilesCount;
  Ref<Text> _tilesTotal;
  Ref<Group> _group;
  Ref<MonoStateMachine> _infoButtonMachine;
  Ref<Image> _infoIcon, _backIcon;
  Ref<Node> _infoButton;
};
