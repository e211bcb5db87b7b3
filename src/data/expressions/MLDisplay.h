#pragma once
#include "data/expressions/OstrandML.h"
#include "engine/scene/Component.h"

class Template;

// Shows a cost or a payout as one item per currency or thing. The items are children of its node.
class MLDisplay : public Component {
  DESCRIBED(MLDisplay, Component)
 public:
  // A component of the item template.
  class IMLDisplayChicklet {
   public:
    virtual ~IMLDisplayChicklet() = default;
    virtual void setToken(Held<OstrandMLLeaf> token) = 0;
    // Flies the item to where it is counted: copies of its picture, so many seconds apart.
    virtual void atob(std::function<void()> callback, float duration, float increment) = 0;
  };

  // Tokens that are no cells show nothing. With the setting "use_generic_powerups" power-ups count
  // as the currency of their rarity.
  void show(Held<OstrandML> payout, bool clearChildren = true);
  void clear();
  // Lets every item fly; the callback runs when the last one has arrived, or at once when there is
  // none.
  void aToB(std::function<void()> callback = {}, float duration = 1, float increment = 0.1f);

  const std::vector<Ref<Node>>& chicklets() const { return _chicklets; }
  void removeChicklet(Node& item);  // from the list alone

 private:
  void add(Held<OstrandMLLeaf> token);

  std::shared_ptr<Template> _chickletTemplate;
  std::vector<Ref<Node>> _chicklets;
};
