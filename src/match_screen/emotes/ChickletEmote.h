/*
 * Ties a cell of the picker to its table row, so that a tap knows which id to send.
 */
#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

// One emote of the picker.
class ChickletEmote : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletEmote, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapEmote();

 private:
  Held<TypeRow> _emote;
};
