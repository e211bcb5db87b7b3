/*
 * Declares the list entry for one player and the taps that act on him. A data source comes in
 * through process, while row and user subscriptions are held as members beside the player they
 * concern. Each nested state type stands for one situation in which the entry can be shown.
 */
#pragma once

#include "core/lists/MonoChicklet.h"
#include "core/root/User.h"
#include "data/Forward.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/rows/OstrandRow.h"
#include "social/people/Relation.h"

class Button;
class Image;
class Text;

// One player in a list of friends, with what can be done about him.
class ChickletFriends : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletFriends, MonoChicklet)
 public:
  static void CallOnline(const User& user, Ref<Button> button);  // which waits for the answer

  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void updateOnlineText(int64_t lastRequest, int currentRound);

  void tapMe();
  void tapMessage();
  void tapGift();
  void tapChallenge();
  // Needs _who to be set already, since it is dereferenced to hand the user over by reference.
  void tapCall() { CallOnline(*_who, _buttonCall); }
  void tapAddFriend();
  void tapCancelRequest();
  void tapReplyFriend(int value);
  void tapRemoveFriend();
  void tapUnblock();
  void tapSelect();

 private:
  // These types are empty because the type itself names the state; no data goes with it.
  struct StateFriends : MonoState {};
  struct StateAsked : MonoState {};
  struct StatePending : MonoState {};
  struct StateNotFriends : MonoState {};
  struct StateBlocked : MonoState {};
  struct StateSelectable : MonoState {};
  struct StateSelected : MonoState {};

  void detectState();
  void rowUpdated(const OstrandRow& row);
  void rowDeleted(const OstrandRow& row);
  void userUpdate();
  void answer(Relation::Reply reply);
  void followRelation();
  // The server command is a template argument, so each call fixes at compile time which one ends
  // the relation.
  template <class Command>
  void endRelation();
  void lock(bool locked);  // while the server is asked

  Ref<Text> _onlineText;
  Ref<Image> _onlineImage;
  Ref<Node> _buttonChallenge, _chosenGround;
  Ref<Button> _buttonCall;
  std::string _friendId, _friendState, _mode;  // the state is what Relation says
  Held<User> _who;
  bool _preSelect = false, _inLobby = false;
  Subscription _rowUpdated, _rowDeleted, _userUpdated;
};
