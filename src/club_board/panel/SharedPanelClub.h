#pragma once
#include "data/rows/Held.h"
#include "main_screen/shell/Panel.h"

class Button;
class ClubLeaderMachine;
class ClubSlidingPanel;
class Group;
class Image;
class SharedFloatingMessage;
class Text;
class TieInDispatcher;

// The way into a club, and for a member the frame of the club's board, which lies in the world
// behind it.
class SharedPanelClub : public Panel {
  DESCRIBED(SharedPanelClub, Panel)
 public:
  class StateLoading;
  class StateNoClub;
  class StateClub;

  Event<> onShowBoard, onHideBoard;

  static Ref<SharedPanelClub> Make();
  // Panel and board follow the player into a club and out of it, as far as they exist.
  static void ClubJoined();
  static void ClubLeft();

  void init();  // begins anew
  void onFocus() override;
  void onCentered() override;
  void onLeaveFocus() override;
  void resized() override;

  void show() { slideBottom(0); }  // the controls at the bottom
  void hide() { slideBottom(-900); }
  void disableInput(bool input);  // true: the controls can be used
  void updateScore(int score);
  const Ref<ClubSlidingPanel>& slidingPanel() const { return _clubSlidingPanel; }

  // Where the things of the hand belong.
  Node* tileSlotsLocation() const { return _tileSlotsLocation.get(); }
  Node* convertorLocation() const { return _convertorLocation.get(); }
  Node* giftLocation() const { return _giftLocation.get(); }
  Node* trashLocation() const { return _trashLocation.get(); }
  Vector atRest(const Node& marker) const;  // its place in the world once the panel has slid in

  void tapJoinClub();
  void tapCreateClub();
  void tapClubInfo();
  void tapTourneyInfo();
  void tapSubmit();
  void tapDraw();
  void tapBoardInfo();
  void tapTileCount();
  void tapTimeCount();

 private:
  void make();
  void followMembership();
  void slideBottom(float y);
  void setTileCount();
  void showRank(const Value& rank);  // as the server tells it, with the score
  void chooseButton();
  void updateSubmitGlow();
  void afterSubmit();
  void dropHint();

  Ref<Text> _clubName, _eventTimeLeft, _tilesTotal;
  Ref<Image> _eventTimeProgress, _submitGlow;
  Ref<ClubLeaderMachine> _leaderArea;
  Ref<ClubSlidingPanel> _clubSlidingPanel;
  Ref<Group> _group;
  Ref<Button> _submit, _draw;    // the second in place of the first while the hand is empty
  Ref<Image> _drawIcon;          // what the letter is paid with
  Ref<TieInDispatcher> _record;  // of the club, while it has no board
  Ref<Node> _bottomPanel, _floatingTransform, _drawingTransform;
  std::vector<Ref<Node>> _withBoard, _withoutBoard;  // what shows only then
  Ref<Node> _tileSlotsLocation, _convertorLocation, _giftLocation, _trashLocation;
  Ref<SharedFloatingMessage> _floatingMessage;
  int _clubId = 0;  // whose panel it is
};
