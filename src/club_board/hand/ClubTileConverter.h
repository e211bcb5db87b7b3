#pragma once
#include "base/Event.h"
#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

class AdPlacement;
class SpriteRenderer;
class Text;

// The button that draws a tile: for a token, else for an advertisement, else it offers tokens.
class ClubTileConverter : public Component {
  DESCRIBED(ClubTileConverter, Component)
 public:
  static int Tokens();  // that the player has
  Event<> onUpdated;    // what the next tile costs, or whether there is room for it

  void init();  // for each main screen
  void enable() { setDisabled(false); }
  void disable() { setDisabled(true); }
  bool paidByAd() const;  // the next tile
  void press();

  bool touch(const TouchEvent& event) override;

 private:
  void setDisabled(bool disabled);
  void updateCounter();
  bool adCanPay() const;
  void draw();
  void convert();
  void watchAd();

  Ref<Text> _displayText;
  Ref<SpriteRenderer> _image;
  Ref<Node> _adIcon;
  Ref<AdPlacement> _ap;
  bool _disabled = false;
};
