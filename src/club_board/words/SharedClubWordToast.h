#pragma once
#include "core/machines/MonoStateMachine.h"

// Tells who has played which word. That of another member can be liked, once.
class SharedClubWordToast : public MonoStateMachine {
  DESCRIBED(SharedClubWordToast, MonoStateMachine)
 public:
  class StateEmpty : public MonoState {};
  class StateLike : public MonoState {};
  class StateLiked : public MonoState {};

  // The text is shown as written. The callback runs when the toast has gone.
  static Ref<SharedClubWordToast> Make(const std::string& senderId, int points,
                                       const std::string& text, Action callback = {});

  void tapLike();

 private:
  void make(int points, const std::string& text);
  void goDown();

  std::string _senderId;
  Ref<Node> _container, _likeArea;
  Action _callback;
};
