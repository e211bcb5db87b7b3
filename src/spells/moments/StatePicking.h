#pragma once
#include <string>
#include <vector>

#include "base/Value.h"
#include "core/machines/StateMachine.h"
#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"
#include "match_screen/touch/PlayTouchManager.h"

class Player;

// An effect waits for its caster to choose. Leaving the state takes away all that it showed and
// frees the finger; the end of the turn ends the cast, with the spell spent.
class StatePicking : public StateMachine::State {
 public:
  Event<> onAbandoned;  // the turn has ended without a choice
  Event<> onLeft;

  // Each asks once. The answer does not come after the state was left.
  void askForCell(std::function<void(GameBoardCell&)> picked);  // an empty one
  // Without candidates the cast ends.
  void askForTile(const std::vector<Tile*>& candidates, std::function<void(Tile&)> picked);
  void askForTileInHand(const Player& owner, std::function<void(Tile&)> picked);  // and says so
  PlayTouchManager& touch() const;

  void instruct(const std::string& text = "");  // without a text it asks for a tile
  void keep(Node& view) { _views.push_back(view); }
  void pulseEmptyCells();
  void pulse(const std::vector<Tile*>& tiles, float scale = 1.2f, float seconds = 0.3f,
             Ease ease = Ease::InOutCirc);

  void enter() override;
  void exit() override;

 private:
  void pulse(Node& view, float scale, float seconds, Ease ease);

  std::vector<Ref<Node>> _views;
  std::vector<std::pair<Ref<Node>, Tween>> _pulses;
};
