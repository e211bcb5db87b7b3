#pragma once
#include <string>
#include <vector>

#include "base/Global.h"
#include "data/Forward.h"
#include "engine/scene/Component.h"

// Fills in the player's name, picture and contact details from the platform that they signed in
// with, unless they have set them by hand. The first module starts that for the whole run: now, and
// after every GetMe.
class InformationTracker : public Component {
  DESCRIBED(InformationTracker, Component)
 public:
  enum Method { NeverSet, ByClient, ByPlayer };  // who has set a value

  static bool ContactSetByPlayer(const OstrandRow& personal);

  void start() override;

 private:
  struct Options {
    bool autoSetName;
    std::vector<std::string> defaultPlayerNames;
  };
  static void track(const Options& options);
  static std::string generateDefaultPlayerName(const Options& options);
  static void gotFBInfo(const Value& result);
  static void updateKongregate(const Value& data);

  static inline Global<bool> _Loaded{false}, _DidFacebook{false}, _DidKongregate{false},
      _DidSocial{false};

  bool _autoSetName = true;
  std::vector<std::string> _defaultPlayerNames{"Player"};  // when the settings have none
};
