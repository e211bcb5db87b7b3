#pragma once

#include <functional>
#include <vector>

#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"
#include "data/Forward.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "social/network/FacebookFriendsList.h"

class ChickletFacebookFriendSelect;
class InputField;
class MonoTray;
class Text;
class ToggleStateButton;

// Ticks friends of the social network. All are ticked at first.
class ModalFacebookFriendSelect : public MonoModal {
  DESCRIBED(ModalFacebookFriendSelect, MonoModal)
 public:
  using Ids = std::vector<std::string>;
  using Chosen = std::function<void(const Ids& ids)>;

  // The callback runs only when the player sends.
  static Ref<ModalFacebookFriendSelect> Make(Chosen callback,
                                             FacebookFriendsList::ListType listType,
                                             Ids excludes = {});
  // Requests to fifty at a time, until the player cancels. The callback learns how many got one.
  static void ChunkAndSend(Ids ids, const std::string& message, const std::string& data,
                           const std::string& title, std::function<void(int sent)> callback,
                           int sent = 0, Chosen afterEachChunk = {});

  void bind(const std::string& id, ChickletFacebookFriendSelect& chicklet);
  void onSearch() { refresh(); }
  void tapAll() { select(true, true); }
  void tapNone() { select(false, false); }
  void tapInstalled() { select(true, false); }
  void tapSend();
  void tapGetFriendAccess();

 private:
  struct StateLoading : MonoState {};
  struct StateLoaded : MonoState {};
  struct StateNoAccess : MonoState {};
  // Holds the choice, since rows are only made as the list is scrolled.
  struct Friend {
    FacebookFriendsList::Friend facebookFriend;
    bool toggle = true;
    Ref<ChickletFacebookFriendSelect> chicklet = {};
  };

  void load();
  void show(const std::vector<FacebookFriendsList::Friend>& friends);
  void select(bool players, bool others);
  void refresh();
  void refresh(const Friend& one);
  Ids chosen() const;

  Ref<MonoTray> _tray;
  Ref<Text> _selectedCount;
  Ref<InputField> _input;
  Chosen _callback;
  FacebookFriendsList::ListType _listType = FacebookFriendsList::ListType::All;
  Ids _excludes;
  std::vector<Friend> _friends;
};

class ChickletFacebookFriendSelect : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletFacebookFriendSelect, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  ToggleStateButton& toggle() const { return *_toggle; }

 private:
  Ref<ToggleStateButton> _toggle;
};
