#pragma once
#include <stdexcept>
#include <vector>

#include "services/rooms/RoomClient.h"

class GameBoardCell;
class Node;
class Player;
class Tile;

// Reads an event of the match and trusts nothing in it: whatever is not as asked throws Refusal. So
// who applies one reads all that it needs before changing anything.
class ReceivedEvent {
 public:
  struct Refusal : std::runtime_error {
    using runtime_error::runtime_error;
  };
  static void Require(bool holds, const char* otherwise);

  ReceivedEvent(const RoomEvent& event, Node& context, bool syncing);

  Node& context;
  const RoomValue& content;
  const bool syncing;

  Player& sender() const { return *_sender; }
  bool sentFor(const Player& player) const;  // by the device that plays that player

  // The content as a T of that many fields.
  template <class T>
  const T& fields(size_t count) const {
    const T& all = as<T>(content);
    Require(all.size() == count, "wrong length");
    return all;
  }
  template <class T>
  static const T& as(const RoomValue& value) {
    Require(value.as<T>(), "wrong kind");
    return *value.as<T>();
  }
  template <class T>
  static T& at(const std::vector<T*>& list, int id) {
    Require(id >= 0 && size_t(id) < list.size(), "unknown id");
    return *list[size_t(id)];
  }

  Player& player(int playerId) const;
  Player& ownPlayer(int playerId) const;  // one that the sender plays
  GameBoardCell& cell(int cellId) const;
  static Tile& tileInHand(const Player& owner, int tileId);

 private:
  Player* _sender;
  bool _oneDevice;
};
