#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "base/Global.h"
#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"
#include "data/Forward.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/scene/Component.h"

class MonoTray;
class Text;

// Gifts that friends have sent through the social network. Whose gift is accepted gets one back
// when the dialog closes.
class ModalFacebookGifts : public MonoModal {
  DESCRIBED(ModalFacebookGifts, MonoModal)
 public:
  static inline Global<Event<>> OnGiftsSent;

  static bool GiftsEnabled();
  static void HasPendingGift(std::function<void(bool)> callback);
  // None, and no callback, when gifts are off or the player is not signed in there. Else the
  // callback runs after each sending, and when the dialog closes with nothing to send.
  static Ref<ModalFacebookGifts> Make(bool openFriendSelectToo, Action completeCallback = {});

  void addIdToGiftReturn(const std::string& facebookId);
  void tapAsk();
  void tapAcceptAll();
  void close() override;

 private:
  using Ids = std::vector<std::string>;
  struct StateLoading : MonoState {};
  struct StateReady : MonoState {};

  void load(bool openFriendSelectToo);
  void list(const List& requests);
  void fetchExcludes(Action then);
  std::function<void(const Ids&)> sendBatch();  // what sends, also when the dialog is gone by then

  Ref<MonoTray> _tray;
  Ref<Node> _acceptAllbutton, _counter;
  Ids _excludes, _acceptedGiftsIds;  // who must not be asked now; who gets a gift back
  Action _completeCallback;
  int _acceptIndex = 0;
};

class ChickletFacebookGifts : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletFacebookGifts, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapAccept(Action callback);  // at once when there is nothing to accept
  void tapAcceptNC() {
    tapAccept([] {});
  }
  void tapName();

 private:
  struct StateAccept : MonoState {};
  struct StateAccepting : MonoState {};
  struct StateAccepted : MonoState {};
  struct StateFailed : MonoState {};

  void answered(int code, const Value& rewardId);

  Ref<Text> _failedText;
  std::string fbId;
};

// The badge with the number of friends who may still be asked for a gift.
class FacebookGiftCounter : public Component {
  DESCRIBED(FacebookGiftCounter, Component)
 public:
  int lastCount() const { return _lastCount; }
  void create() override;

 private:
  void recount();

  static inline Global<std::optional<int>> _FriendCount, _Exludes;
  Ref<Node> _counter;
  int _lastCount = 0;
};
