#pragma once
#include <functional>
#include <string>

#include "base/Global.h"
#include "engine/scene/Node.h"

class Group;
class Image;
class Sequence;
class SharedItemSwapper;
class Teletype;
class Text;
struct TierReport;

// Introduces the two players, and tells the player how far the next tier of the tournament is.
class SharedPreGame : public Component {
  DESCRIBED(SharedPreGame, Component)
 public:
  static inline Global<bool> ShowTournament{true};

  // When the callback runs the two avatars are left on the topmost layer, registered as "myAv" and
  // "theirAv".
  static Ref<SharedPreGame> Make(std::function<void()> callback);
  void start() override;

 private:
  void gotEventData(const TierReport& report);
  void playAnimation();
  void goOn();  // to the tournament, if it is known by now, and to the match
  void addTierBox(Sequence& s);
  void typeTierText();
  void handOverAvatars();
  void clearOff();

  Ref<Image> _pointsImage, _tierIcon, _tierProgress;
  Ref<Group> _books;
  Ref<Teletype> _tierText;
  Ref<Text> _p1Name, _p2Name;
  Ref<SharedItemSwapper> _p1Avatar, _p2Avatar;
  Ref<Node> _sparkle, _glint, _tierContain, _vsText, _p1AvatarCont, _p2AvatarCont;
  Ref<Node> _p1Avart, _p2Avart;
  std::function<void()> _callback;
  float _tierProgressValue = 0;
  bool _showPointsImage = false;
  std::string _tierTextRaw;  // empty while the server has not told
};
