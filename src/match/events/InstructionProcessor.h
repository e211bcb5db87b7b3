#pragma once
#include <functional>
#include <string_view>

#include "base/MatchCodes.h"
#include "engine/scene/Component.h"

class GameBoardCell;
class Player;
struct RoomEvent;

// Applies one event of the room to the match, live or in the replay of a rejoined match. An event
// of the wrong kind, length, id or sender is logged and changes nothing.
class InstructionProcessor : public Component {
  DESCRIBED(InstructionProcessor, Component)
 public:
  using EventCode = MatchEvent::Code;
  static std::string_view NameOf(EventCode code);

  // False while this device has not yet come to the point of the match at which the event was sent.
  bool readyFor(const RoomEvent& event) const;
  void processEvent(const RoomEvent& event,
                    const std::function<void(const RoomEvent&)>& afterProcess, bool syncing);

  Player& getPlayer(int playerId) const;
  GameBoardCell& getCell(int cellId) const;
  Player& lowerPlayer() const;
};
