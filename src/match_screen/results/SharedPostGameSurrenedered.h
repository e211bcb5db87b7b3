#pragma once
#include <functional>
#include <optional>

#include "core/machines/MonoStateMachine.h"

class Sequence;
class SharedAvatar;
class SharedItemSwapper;
class Text;

// Ends a match that the player gave up or lost with the connection: tells the server, and shows
// what that cost. Now and then he has won it all the same.
class SharedPostGameSurrenedered : public MonoStateMachine {
  DESCRIBED(SharedPostGameSurrenedered, MonoStateMachine)
 public:
  enum class Reason { Surendered, Disconnected };

  // Closes by itself, whatever the server answers, and then runs the callback. Also works without a
  // running match.
  static Ref<SharedPostGameSurrenedered> Make(std::function<void()> callback, Reason reason);
  void start() override;

 private:
  struct StateLoading : MonoState {};
  struct StateLoaded : MonoState {};

  void report(Reason reason);
  void show(std::optional<int> change);  // of the trophies; none: the match did not count
  void addChange(Sequence& s, int change);
  void done();

  Ref<Node> _lostTrophies, _containerData, _flag;
  Ref<Text> _text;
  Ref<SharedItemSwapper> _avatar;
  Ref<SharedAvatar> _myAvatar;
  std::function<void()> _callback;
};
