#pragma once
#include <optional>
#include <set>
#include <string>

#include "server/socket/SocketManager.h"

// The rich text of chat lines, and what their links mean. Nothing that players write becomes a tag.
class ChatMarkup {
 public:
  static constexpr const char *OfMe = "#a8cff3", *OfOthers = "#FFC373";

  // Names of puzzle pieces ("b2") among `spares` become links in the lines of other players.
  static std::string Line(const SocketManager::Quote& quote, const std::set<int>& spares);
  // These two take rich text.
  static std::string Coloured(const std::string& colour, const std::string& text);
  // Leads to the player's card.
  static std::string Player(const std::string& userId, const std::string& label);

  struct PieceLink {
    int index;
    std::string userId;  // who asked for it
  };
  // None: the id is that of a player.
  static std::optional<PieceLink> PieceOf(const std::string& linkId);

 private:
  static std::string puzzleMatch(const std::string& message, const std::string& writer,
                                 const std::set<int>& spares);
};
