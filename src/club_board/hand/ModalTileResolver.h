#pragma once
#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

class Button;
class MonoTray;
class Text;

// One tile that can be chosen for discarding.
class ChickletClubTileResolve : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletClubTileResolve, MonoChicklet)
 public:
  class StateSelected : public MonoState {};
  class StateUnselected : public MonoState {};

  int id() const { return _id; }  // of its letter
  bool selected() const { return state<StateSelected>(); }
  void tapTile();

  Held<TieInDataSource> process(Held<TieInDataSource> source) override;

 private:
  int _id = 0;
};

// Has the player discard as many club tiles as are too many for the hand.
class ModalTileResolver : public MonoModal {
  DESCRIBED(ModalTileResolver, MonoModal)
 public:
  // It runs after the server's answer, whatever that is.
  static Ref<ModalTileResolver> Make(Action callback);

  void onTileSeleted();
  void tapConfirm();

 private:
  void make(Action callback);
  List selectedIds() const;

  Ref<MonoTray> _tiles;
  Ref<Button> _confirmButton;
  Ref<Text> _displayText;
  Action _callback;
  int _targetCount = 0;
  bool _sent = false;
  std::vector<Ref<ChickletClubTileResolve>> _chicklets;
};
