#pragma once
#include "core/dialogs/MonoModal.h"
#include "engine/tween/Tween.h"

class MonoTray;
class ServerRequest;
class Spell;

// Has the server open packs of spells, deals the cards that were in them and lays them out.
class ModalPackOpen : public MonoModal {
  DESCRIBED(ModalPackOpen, MonoModal)
 public:
  class ParentState;
  class StateLoading;
  class StateSkippable;
  class StateSkipping;
  class StateDone;
  class StateClosing;

  // All packs, and the spells that the player holds as currencies.
  static constexpr int Everything = -1;
  static Ref<ModalPackOpen> Make(int packTypeId);
  void make(int packTypeId);

  void tapMe();
  void tapSkip();
  void tapClaim();

  void frame() override;
  void destroyed() override;

 private:
  struct Card {
    int spellType;
    std::shared_ptr<Spell> spell;
    Ref<Node> view;
  };
  void afterOpen(const Held<ServerRequest>& reply);
  void doneAnimation();
  void clearTable();

  Ref<MonoTray> _grid;
  std::vector<Card> _cards;
  Tween _master;
};

class ModalPackOpen::ParentState : public MonoState {
 protected:
  Ref<ModalPackOpen> m() const { return machine<ModalPackOpen>(); }
};
class ModalPackOpen::StateLoading : public ParentState {};
class ModalPackOpen::StateSkippable : public ParentState {};
class ModalPackOpen::StateSkipping : public ParentState {
  void enter(const Map&) override { m()->_master.rate(20); }
};
class ModalPackOpen::StateDone : public ParentState {};
class ModalPackOpen::StateClosing : public ParentState {
  void enter(const Map&) override;
};
