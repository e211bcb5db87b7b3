#pragma once
#include <optional>
#include <string>
#include <vector>

#include "core/root/User.h"

// Who plays a match on this one device. A player that is not controlled by the human is
// played by the computer.
class LocalMultiplayerSettings {
 public:
  LocalMultiplayerSettings(Held<User> p1, bool p1Controlled, Held<User> p2, bool p2Controlled)
      : _p1(std::move(p1)),
        _p2(std::move(p2)),
        _p1Controlled(p1Controlled),
        _p2Controlled(p2Controlled) {}

  const Held<User>& p1() const { return _p1; }
  const Held<User>& p2() const { return _p2; }
  bool p1Controlled() const { return _p1Controlled; }
  bool p2Contorlled() const { return _p2Controlled; }

  std::string serialize() const;  // ["12",true,"301",false]
  // None of a damaged text.
  static std::optional<LocalMultiplayerSettings> Deserialize(std::string_view text);

  void loadPlayerData(Action callback) const;  // of those that are not the signed-in user

 private:
  Held<User> _p1, _p2;
  bool _p1Controlled, _p2Controlled;
};

// Asks for these users' cards and pictures. Calls back when all have been answered, well or not; at
// once for none.
void loadPlayerCards(const std::vector<std::string>& userIds, Action callback);
