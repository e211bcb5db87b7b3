#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

class Text;

// A piece held more than once, bound to its row of "collection_pieces". In the puzzle dialog a tap
// gives one away.
class ChickletPuzzlePieceExtra : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletPuzzlePieceExtra, MonoChicklet)
 public:
  struct StateEmpty : MonoState {};  // its piece is still on the way
  struct StateNormal : MonoState {};

  Held<TieInDataSource> process(Held<TieInDataSource> d) override;
  int index() const;
  void showPeice() { toState<StateNormal>(); }
  void updateCounter();
  void withholdOne();  // the last copy is still to fly in
  void tapMe();

 private:
  void count(int extras);
  void giveTo(const Held<User>& who);

  Ref<Text> _title, _text;
  Ref<Node> _holder;
  Held<OstrandRow> _row;
};
