#pragma once
#include <string>
#include <vector>

#include "core/lists/MonoChicklet.h"
#include "server/transport/ServerRequest.h"

class MonoTray;
class TieInDispatcher;

// The small main screen: who the player is, what he owns, his league, and who else is here.
class OnlinePlayers : public Component {
  DESCRIBED(OnlinePlayers, Component)
 public:
  void start() override;
  void leave();  // back to the welcome screen

 private:
  void showMe();
  void look();
  void show(const ServerRequest& found);

  Ref<TieInDispatcher> _me;
  Ref<MonoTray> _leagues, _tray;
  std::vector<std::string> _shown;  // ids, as listed
};

// One of them, with a button to wave.
class ChickletOnlinePlayer : public MonoChicklet {
  DESCRIBED(ChickletOnlinePlayer, MonoChicklet)
 public:
  void tapWave();

 private:
  void flyHand();

  Ref<Node> _stamp, _wave;  // the player's picture, the button
};
