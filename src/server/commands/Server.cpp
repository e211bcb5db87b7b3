#include "server/commands/Server.h"

Server::ClubTileDiscard::ClubTileDiscard(int clubTileId, Callback callback)
    : ClubTileDiscard("[" + std::to_string(clubTileId) + "]", std::move(callback)) {}

Server::ClubTileDiscard::ClubTileDiscard(const std::string& clubTileIds, Callback callback) {
  send("ClubTileDiscard", {{"clubTileIds", clubTileIds}}, std::move(callback));
}
