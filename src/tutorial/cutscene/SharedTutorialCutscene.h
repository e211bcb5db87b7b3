#pragma once
#include <string>
#include <vector>

#include "engine/scene/Node.h"

// The owl in its cage, behind the first tutorial. It decides nothing: each operation is a beat that
// the script calls.
class SharedTutorialCutscene : public Component {
  DESCRIBED(SharedTutorialCutscene, Component)
 public:
  static Ref<SharedTutorialCutscene> Make();
  static int Dev() { return 0; }
  static int Outcome();  // of the match just played: 0 for a win, else 1

  // Where the story goes on after a break. The server keeps it.
  static void Reach(int chapter);
  static int Chapter();   // 0 before the first
  static int Finished();  // 1 once the server knows that it is over, else 0

  // Shows it, with a little hop.
  void strikePose(const std::string& figure, const std::string& picture);

  void tapEditName();
  void saveName(const std::string& newName);
  void setNameClosed() { _nameSet = true; }

  void prepFirstMatch();  // the computer opens it
  void prepForSecondMatch();
  void toSecondGame();
  void fadeOut() { fadeTo(0, 0.25f); }
  void fadeIn() { fadeTo(1, 0.25f); }
  void dispose() { destroy(node()); }

  void addLocks();
  void showLocks(int count);  // closed, at once
  void removeLock(int i);
  void placeQVAtBottom();
  void happyBirthDay();
  void flyAround();
  void removeOwl() { destroy(_qv); }
  void dropInGift();
  void hideGift();

 private:
  void fadeTo(float alpha, float seconds);

  std::vector<Ref<Node>> _locks;
  Ref<Node> _qv, _nightSky, _cage, _giftHolder, _gift;
  bool _nameSet = false;
};
