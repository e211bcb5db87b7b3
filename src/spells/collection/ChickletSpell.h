#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

class Group;
class Image;
class Text;

// One spell of the collection, bound to its row of "spells". A tap inspects it; held, it becomes a
// favourite or no longer is one.
class ChickletSpell : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletSpell, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void refresh();               // the "new" marker
  Ref<Node> ownedCard() const;  // none while the player holds no copy
  void tapHeart();

  void create() override;
  bool touch(const TouchEvent& event) override;
  void frame() override;
  void destroyed() override;

 private:
  struct ParentState;
  struct StateUndiscovered;
  struct StateUnlocking;
  struct StateUnlocked;
  struct StateInteracting;
  struct StateHeartHidden : MonoState {};
  struct StateHeartOff : MonoState {};
  struct StateHeartOn : MonoState {};

  void detectState();
  void rowChanged();
  void updateDimmer();
  void toggleFavourite();
  void showHeart(bool favourite);
  void followHeart();
  void bringArtHome();

  int _typeId = 0;
  Held<OstrandRow> _row;
  Subscription _rowChanged;
  Ref<Node> _spell, _spellContainer;  // the first travels into the dialog, the second is its home
  Ref<Node> _new;
  Ref<Node> _countArea;
  bool _isDealt = false;  // one card of an opened pack: neither counted nor locked
  Ref<Image> _sprite;
  Ref<Group> _lockAndChains;
  Ref<Text> _amount;
  Ref<MonoStateMachine> _hearthMachine;
  // Not answered yet: the heart shows what the player wished, not what the row says.
  int _heartRequests = 0;
  bool _down = false, _wasLongTap = false;
  double _downTime = 0;
};
