#include "server/commands/Server.h"

Server::ClubTileDiscard::ClubTileDiscard(int clubTileId, Callback callback) {
  const std::string clubTileIds = "[" + std::to_string(clubTileId) + "]";
  send("ClubTileDiscard", {{"clubTileIds", clubTileIds}}, std::move(callback));
}

// From a hand that is too large: the server takes no more than are too many.
Server::ClubTileDiscard::ClubTileDiscard(const std::string& clubTileIds, Callback callback) {
  send("ClubTileDiscard", {{"clubTileIds", clubTileIds}, {"surplus", 1}}, std::move(callback));
}
