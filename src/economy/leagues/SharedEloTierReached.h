#pragma once
#include <functional>

#include "data/Forward.h"
#include "data/rows/Held.h"
#include "engine/scene/Node.h"

class SharedItemSwapper;
class Teletype;

// Celebrates a new league: the player's avatar changes its frame.
class SharedEloTierReached : public Component {
  DESCRIBED(SharedEloTierReached, Component)
 public:
  // For a row of "elo_tiers". The callback runs when the server has been told, whatever it answers.
  static Ref<SharedEloTierReached> Make(Held<TypeRow> newTier, std::function<void()> callback);
  void start() override;

 private:
  void tellServer();

  Ref<SharedItemSwapper> _avatar;
  Ref<Teletype> _topText, _bottomText;
  Ref<Node> _avatarView;
  Held<TypeRow> _newTier;
  std::function<void()> _callback;
};
