#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/expressions/MLDisplay.h"

class Text;

// A view that wants to know when the player looks at one of its items.
class IShop {
 public:
  virtual ~IShop() = default;
  virtual void tokenWasTapped() = 0;
};

// One item of a cost or a payout: its picture and how much of it.
class ChickletMLToken : public MonoChicklet, public MLDisplay::IMLDisplayChicklet {
  DESCRIBED(ChickletMLToken, MonoChicklet)
 public:
  void setToken(Held<OstrandMLLeaf> token) override;
  // At most ten pictures.
  void atob(std::function<void()> callback, float duration, float increment) override;
  void doAtoB();  // what dialogs send to all that they show
  void tapMe();   // tells what the item is

  bool isPuzzlePiece() const { return _isPuzzlePiece; }
  Ref<Node> aToBFrom() const { return _aToBFrom; }
  const std::string& sprite() const { return _sprite; }
  const std::string& model() const { return _model; }
  int amount() const { return int(_amount); }
  std::string aToBReceiver() const;
  const std::string& aToBSfx() const { return _aToBSfx; }

 private:
  Held<TypeRow> designRow();
  void explain() const;

  Ref<Node> _aToBFrom;
  Ref<Text> _letter;  // of a club tile
  Held<OstrandMLLeaf> _token;
  Held<TypeRow> _type;
  double _amount = 0;
  bool _isPuzzlePiece = false;
  int _collectionType = 0, _index = 0, _eventKey = 0;  // of a puzzle piece
  std::string _sprite, _model, _aToBSfx;
};
