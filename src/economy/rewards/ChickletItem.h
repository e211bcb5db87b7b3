#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

// A list item that shows a row of puzzle pieces with its picture and what it is worth as scrap.
class ChickletItem : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletItem, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> d) override;

 private:
  Ref<Node> _image;
};
