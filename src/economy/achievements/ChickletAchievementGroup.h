#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

class Button;

// A row of "achievement_groups", one achievement to a page. A group that is complete has one more
// page to say so.
class ChickletAchievementGroup : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletAchievementGroup, MonoChicklet)
 public:
  struct StateHistoric : MonoState {};
  struct StateInProgress : MonoState {};
  struct StateClaimReady : MonoState {};
  struct StateClaiming : MonoState {};
  struct StateFuture : MonoState {};
  struct StateGroupComplete : MonoState {};

  Held<TieInDataSource> process(Held<TieInDataSource> d) override;
  void showAchievement(int typeId, bool flash);
  void tapLeft() { turnTo(_index - 1); }
  void tapRight() { turnTo(_index + 1); }
  void tapClaim();

 private:
  size_t pageOf(const Held<TypeRow>& achievement) const;
  void turnTo(size_t index);
  void setUpdateDatasource(TieInDataSource& d);
  void showProgress(TieInDataSource& d, const OstrandML& goal);

  Ref<Node> _blink;
  Ref<Button> _buttonLeft, _buttonRight;
  Held<TypeRow> _group;
  std::vector<Held<TypeRow>> _all;
  size_t _index = 0;
};
