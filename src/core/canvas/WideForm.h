#pragma once
#include <vector>

#include "engine/names/Convert.h"
#include "engine/scene/Node.h"

// Gives nodes other places while its own node is wider than so much, and shows some only then or
// only otherwise: one template for a card and for a whole row. It begins narrow.
class WideForm : public Component {
  DESCRIBED(WideForm, Component)
 public:
  struct Place {
    Ref<Node> node;
    Vector at, size;  // as in a template's rect
  };

  void resized() override;

 private:
  float _from = 0;
  std::vector<Ref<Node>> _wide, _narrow;  // shown in this form only
  std::vector<Place> _places;
  std::vector<Place> _usual;  // while the others hold
};

template <>
struct Convert<WideForm::Place> {
  static std::string name() { return "WideForm.Place"; }
  static std::optional<WideForm::Place> from(const Value& value) {
    auto node = Convert<Ref<Node>>::from(value["node"]);
    auto at = value["at"].to<Vector>(), size = value["size"].to<Vector>();
    return node && *node && at && size ? std::optional(WideForm::Place{*node, *at, *size})
                                       : std::nullopt;
  }
  static Value to(const WideForm::Place& place) {
    return Map{{"node", place.node.get()}, {"at", place.at}, {"size", place.size}};
  }
};
template <>
inline constexpr bool refers<WideForm::Place> = true;
inline void followCopy(WideForm::Place& place) { place.node.followCopy(); }
