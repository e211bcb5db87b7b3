#pragma once
#include "core/dialogs/MonoModal.h"
#include "data/Forward.h"
#include "engine/tween/Tween.h"

class Camera;
class ChickletMLToken;
class MLDisplay;
class ServerRequest;
class Uncollected;

// Reveals a reward that the server has given: a gift drops in, opens and lets out its items, which
// fly to their counters when they are claimed. Until then the counters leave them out.
class ModalItemsReceived : public MonoModal {
  DESCRIBED(ModalItemsReceived, MonoModal)
 public:
  class ParentState;
  class StateSkippable;
  class StateSkipping;
  class StateDone;

  // The callback runs when the last flight has landed, which is after the dialog has closed.
  static Ref<ModalItemsReceived> Make(Held<OstrandML> payout, Action callback = {});
  // For what a command has given, as showOutcome() shows it. `closed` runs with the dialog's end.
  static void Deliver(const ServerRequest& reply, const Held<OstrandML>& payout,
                      Action closed = {});
  void make(Held<OstrandML> payout, Action callback);

  void tapSkip();
  void tapClaim();

  void destroyed() override;

 private:
  void layOut();
  void open(Sequence& steps);
  void reveal(Ref<Node> item);
  void aToBToken(Sequence& s, Ref<Camera> ui, Ref<Camera> overlay,
                 const ChickletMLToken& token) const;

  Ref<MLDisplay> _mlDisplay;
  Ref<Node> _gift, _lid, _impact;
  Held<OstrandML> _payout;
  std::shared_ptr<Uncollected> _uncollected;
  Action _callback;
  std::vector<Ref<Node>> _tokens;
  Tween _seq, _shake;
};

class ModalItemsReceived::ParentState : public MonoState {
 protected:
  Ref<ModalItemsReceived> m() const { return machine<ModalItemsReceived>(); }
};
class ModalItemsReceived::StateSkippable : public ParentState {};
class ModalItemsReceived::StateSkipping : public ParentState {
  void enter(const Map&) override { m()->_seq.rate(20); }
};
class ModalItemsReceived::StateDone : public ParentState {};
