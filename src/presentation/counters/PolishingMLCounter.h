#pragma once
#include <string>

#include "data/expressions/OstrandML.h"
#include "engine/scene/Component.h"

class Group;
class PolishingTextTween;

// Counts with the progress of an expression. Its panel fades away while that is zero.
class PolishingMLCounter : public Component {
  DESCRIBED(PolishingMLCounter, Component)
 public:
  std::string oml;

  void create() override;
  void destroyed() override;

 private:
  void refresh();

  Ref<Group> _container;
  Ref<PolishingTextTween> _text;
  Held<OstrandML> _oml;
  bool _visible = true;
};
