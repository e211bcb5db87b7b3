#pragma once
#include "base/Value.h"
#include "data/Forward.h"
#include "engine/scene/Component.h"
#include "social/clubs/Alliance.h"

class Alliance;

// Keeps the player's club within the rules of its ranks. It only decides whether to ask; the server
// decides whom it concerns.
class AllianceSync : public Component {
  DESCRIBED(AllianceSync, Component)
 public:
  void maintain(Action callback = {});  // calls back whatever the replies are
  Held<Alliance> myAlliance() const;

  void create() override;

 private:
  void autoKick(Action next);
  void autoDemote(Action next);
  void autoPromote(Action next);
  void timedAutoPromote(Action next);
  bool shouldAutoDemote() const;
  bool shouldAutoPromote() const;
  bool shouldTimedPromote() const;
  bool anyMember(bool (*test)(const OstrandRow& member, const TypeRow& rank)) const;
};
