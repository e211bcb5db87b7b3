#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/expressions/MLDisplay.h"

class Text;

// One item of a cost or a payout: its picture and how much of it.
class ChickletMLToken : public MonoChicklet, public MLDisplay::IMLDisplayChicklet {
  DESCRIBED(ChickletMLToken, MonoChicklet)
 public:
  void setToken(Held<OstrandMLLeaf> token) override;
  void atob(std::function<void()> callback, float duration, float increment) override;  // at most ten pictures
  void doAtoB() { atob({}, 1, 0.1f); }  // what dialogs send to all that they show

 private:
  Held<TypeRow> designRow() const;

  Ref<Node> _aToBFrom;
  Ref<Text> _letter;  // of a club tile
  Held<OstrandMLLeaf> _token;
  Held<TypeRow> _type;
  double _amount = 0;
  std::string _sprite, _model, _aToBSfx;
};
