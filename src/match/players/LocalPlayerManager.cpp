/*
 * Builds the two players of a match, from local settings or from the members of the room, and says
 * when they exist and when their users' data is there. Both ways lead through assignPlayers, which
 * fills the list and fires onPlayersAssigned, and both end in the same loaded action, which marks
 * the players ready. Ids start at 1, so player n sits at index n - 1.
 */
#include "match/players/LocalPlayerManager.h"

#include "engine/names/Class.h"
#include "match/flow/PlayState.h"
#include "match/rooms/RoomConnectionManager.h"

namespace {

// Null both when this device is in no room and when the room has nobody with that number.
std::shared_ptr<const RoomMember> roomMember(const Node& context, int number) {
  const Room::Members* members = context.need<RoomConnectionManager>().actors();
  return members && members->contains(number) ? members->at(number) : nullptr;
}

bool userLoaded(const User& user) {
  return user.getRowSet("users").count() > 0 && user.name() != "0";
}

}  // namespace

void LocalPlayerManager::describe(Class<LocalPlayerManager>& c) {
  c.property("playersReady", &LocalPlayerManager::playersReady);
}

void LocalPlayerManager::loadPlayers(Action ready) {
  Action loaded = later(this, [this, ready] {
    // Set before the event fires, so that a listener that calls whenReady is run at once instead
    // of waiting for an event that has already come.
    _playersReady = true;
    onPlayersReady();
    ready();
  });
  if (const auto& settings = node().need<PlayState>().localMultiplayerSettings())
    loadLocal(*settings, loaded);
  else
    loadMembers(loaded);
}

void LocalPlayerManager::whenReady(Object* owner, Action run) {
  if (playersReady())
    run();
  else
    onPlayersReady.listen(owner, std::move(run));
}

void LocalPlayerManager::loadLocal(const LocalMultiplayerSettings& settings, Action loaded) {
  // Both players get room member 1, whatever their own id; it is null when there is no room.
  auto make = [this](int id, bool controlled, const User& user) {
    auto by = controlled ? Player::Controllability::Local : Player::Controllability::LocalAI;
    return std::make_shared<Player>(id, by, user.id(), roomMember(node(), 1));
  };
  auto first = make(1, settings.p1Controlled(), *settings.p1());
  assignPlayers(first, make(2, settings.p2Contorlled(), *settings.p2()));
  settings.loadPlayerData(loaded);
}

// Needs members 1 and 2 in the room. Both players are made before assignPlayers is called, so a
// missing member throws while the list is still as it was.
void LocalPlayerManager::loadMembers(Action loaded) {
  auto make = [this](int id) {
    auto member = roomMember(node(), id);
    if (!member) throw std::runtime_error("The room has no member " + std::to_string(id));
    auto by = member->isMine ? Player::Controllability::Local : Player::Controllability::Remote;
    // The member property "a" says the same, but anybody can set that;
    // for this id the service vouches.
    return std::make_shared<Player>(id, by, member->userId, member);
  };
  auto first = make(1);
  assignPlayers(first, make(2));
  // The opponent's card is always asked for: in a rematch his trophies are no longer those that
  // this device knows.
  std::vector<std::string> asked;
  for (const Player* player : players())
    if (!player->isLocallyControlled() || !userLoaded(*player->who()))
      asked.push_back(player->userId());
  loadPlayerCards(asked, loaded);
}

void LocalPlayerManager::assignPlayers(std::shared_ptr<Player> first,
                                       std::shared_ptr<Player> second) {
  // This is 2 only if the second player alone is played by the human here. For Remote and Local it
  // gives lower 2 and upper 3 - 2 = 1; for Local and LocalAI, or two humans here, the lower one
  // stays 1.
  _lowerId = !first->isLocallyControlled() && second->isLocallyControlled() ? 2 : 1;
  _players = {std::move(first), std::move(second)};
  onPlayersAssigned();
}

Player* LocalPlayerManager::findPlayer(int playerId) const {
  // The lower bound matters for 0: it would pass the size test, and 0 - 1 would wrap round to a
  // huge index.
  if (playerId < 1 || size_t(playerId) > _players.size()) return nullptr;
  return _players[size_t(playerId) - 1].get();
}

Player& LocalPlayerManager::getPlayer(int playerId) const {
  if (Player* player = findPlayer(playerId)) return *player;
  throw std::runtime_error("There is no player " + std::to_string(playerId));
}

LocalPlayerManager::Players LocalPlayerManager::players() const {
  // The check keeps this from throwing before the assignment, as player1() would; localPlayers and
  // remotePlayers rely on it to come out empty.
  return playersAssigned() ? Players{&player1(), &player2()} : Players();
}

LocalPlayerManager::Players LocalPlayerManager::localPlayers() const {
  Players local = players();
  std::erase_if(local, [](Player* player) { return !player->isLocal(); });
  return local;
}

LocalPlayerManager::Players LocalPlayerManager::remotePlayers() const {
  Players remote = players();
  std::erase_if(remote, [](Player* player) { return player->isLocal(); });
  return remote;
}
