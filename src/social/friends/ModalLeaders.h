/*
 * Declares the leaderboard dialog and the rows in its grid. The dialog passes from loading to
 * shown for whichever board was asked for.
 */
#pragma once

#include "base/Global.h"
#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"
#include "data/Forward.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"

class MonoTray;
class ToggleStateButton;
class ToggleStateGroup;

// Who has the most trophies: of all players, or among friends.
class ModalLeaders : public MonoModal {
  DESCRIBED(ModalLeaders, MonoModal)
 public:
  enum class Board { Global, Friends };

  static Ref<ModalLeaders> Make();

  void toggled(ToggleStateButton* button);

 private:
  struct StateLoading : MonoState {};
  struct StateGlobal : MonoState {};  // of either board

  void load(Board board);
  void show(const Map& reply);

  Ref<ToggleStateGroup> _tabs;
  Ref<MonoTray> _gridGlobal;
  // The board last asked for, not necessarily the one already shown; toggled compares the tab with
  // it.
  Board _board = Board::Global;
};

// Holds nothing of its own: it only adds display values to the data source passing through.
class ChickletLeaders : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletLeaders, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
};
