#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

// One line of a club's history, with links to the members that it names.
class ChickletActivityLog : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletActivityLog, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
};
