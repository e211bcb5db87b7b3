#pragma once

#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"
#include "data/Forward.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"

class InputField;
class MonoTray;
class Text;

// Finds players by a word of their name or by their number.
class ModalUserSearch : public MonoModal {
  DESCRIBED(ModalUserSearch, MonoModal)
 public:
  static Ref<ModalUserSearch> Make();

  void doSearch();

 private:
  Ref<Text> _findMeText, _emptyText;
  Ref<InputField> _searchInput;
  Ref<MonoTray> _grid;
  bool _searching = false;
};

class ChickletUserSearch : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletUserSearch, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapAddFriend();

 private:
  struct StateNotFriends : MonoState {};
  struct StateRequested : MonoState {};
  struct StateFriends : MonoState {};
  // Nothing to offer: he has asked or blocked us, say, or is the player himself.
  struct StateOther : MonoState {};

  void showRelation();

  std::string _userId;
};
