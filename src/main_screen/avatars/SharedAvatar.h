#pragma once
#include <memory>
#include <string>
#include <vector>

#include "data/Forward.h"
#include "engine/scene/Node.h"

class Image;

// A player's picture in the frame of the player's league; follows the player's row. It fills its
// parent, and from 200 across it shows the trophies below.
class SharedAvatar : public Component {
  DESCRIBED(SharedAvatar, Component)
 public:
  static Ref<SharedAvatar> Make(const std::string& userId);
  Ref<SharedAvatar> make(const std::string& userId);  // may be called again, for another player

  void disableTrophyDisplay();
  Ref<Node> trophyText() const { return _trophyText; }
  Ref<Node> trophy() const { return _trophy; }

  void tapMe();
  void tapTrophy();

  void start() override { fit(); }
  void resized() override { fit(); }

 private:
  bool isPlayer() const;  // the computer is none
  bool isLarge() const;
  void drawPlayer();
  void drawFrame();
  void fit();

  Ref<Node> _trophyText, _trophy, _trophyArea;
  Ref<Image> _frameImage, _mask;
  std::vector<std::shared_ptr<Sprite>> _masks;  // by the league's "mask"
  std::string _userId;
  Held<User> _user;
  bool _showsTrophies = true;
  std::string _knownImg;
  int _knownTrophies = 0, _knownTier = 0;
  Subscription _updated;
};
