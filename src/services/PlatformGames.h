#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

// The game service of the phone's maker: who plays, leaderboards, achievements.
class PlatformGames {
 public:
  static std::shared_ptr<PlatformGames> Local();
  virtual ~PlatformGames() = default;

  virtual void signIn(std::function<void(bool)> answer) = 0;
  virtual std::string playerId() = 0;    // "" while nobody is signed in
  virtual std::string playerName() = 0;  // likewise
  // What convinces the game server that this is the player: the same for a player every time,
  // unlike the id known to nobody else. "" when there is none. Never log it.
  virtual void proof(std::function<void(const std::string& proof)> answer) = 0;
  virtual void score(const std::string& board, int64_t number) = 0;
  virtual void achievement(const std::string& id, double percent) = 0;
  virtual void showBoards() = 0;
};
