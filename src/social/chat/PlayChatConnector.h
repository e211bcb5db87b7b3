#pragma once
#include <string>

#include "engine/scene/Component.h"

// Keeps the player in the chat room of the running match, and closes the chat when his turn comes
// or the match ends.
class PlayChatConnector : public Component {
  DESCRIBED(PlayChatConnector, Component)
 public:
  void start() override;
  void destroyed() override;

 private:
  void join() const;

  std::string _chatRoomName;
};
