#pragma once
#include <memory>
#include <vector>

#include "engine/scene/Component.h"
#include "match/players/Player.h"

class LocalMultiplayerSettings;

// Makes and holds the two players of a match. Before onPlayersAssigned the lists are empty and the
// single ones throw.
class LocalPlayerManager : public Component {
  DESCRIBED(LocalPlayerManager, Component)
 public:
  using Player = ::Player;
  using Players = std::vector<Player*>;

  Event<> onPlayersAssigned;
  Event<> onPlayersReady;  // their users' data is there

  // From the settings of a match on this device, else from the members of the room.
  // May call back at once.
  void loadPlayers(Action ready);
  void assignPlayers(std::shared_ptr<Player> first, std::shared_ptr<Player> second);
  bool playersAssigned() const { return !_players.empty(); }
  bool playersReady() const { return _playersReady; }
  void whenReady(Object* owner, Action run);  // now, or with onPlayersReady

  Player* findPlayer(int playerId) const;  // none for an unknown id
  Player& getPlayer(int playerId) const;
  Player& player1() const { return getPlayer(1); }
  Player& player2() const { return getPlayer(2); }
  // The one that this device speaks for.
  Player& lowerPlayer() const { return getPlayer(_lowerId); }
  Player& upperPlayer() const { return getPlayer(3 - _lowerId); }
  Players players() const;
  Players localPlayers() const;  // the computer too
  Players remotePlayers() const;

 private:
  void loadLocal(const LocalMultiplayerSettings& settings, Action loaded);
  void loadMembers(Action loaded);

  std::vector<std::shared_ptr<Player>> _players;
  int _lowerId = 1;
  bool _playersReady = false;
};
