#pragma once

#include "core/dialogs/MonoModal.h"
#include "data/Forward.h"
#include "data/expressions/OstrandML.h"

class Button;
class InputField;
class MLDisplay;
class MonoTray;

// The player's invitation link, who has followed it, and the prizes for how far they have come.
class ModalReferrals : public MonoModal {
  DESCRIBED(ModalReferrals, MonoModal)
 public:
  static Ref<ModalReferrals> Make();
  static Held<OstrandML> AllPayouts();  // what one invited player can bring

  void tapShare();
  void tapInvite();
  void tapInviteKong();
  void tapRewardInfo();

 private:
  void make();
  void showLink();
  void showPlayers();

  Ref<MLDisplay> _maxPayout;
  Ref<InputField> _myURL;
  Ref<MonoTray> _playerTray;
  Ref<Button> _buttonShare;
  Ref<Node> _buttonInviteKong;
};

// The goals and their prizes; its template fills it.
class ModalReferralRewards : public MonoModal {
  DESCRIBED(ModalReferralRewards, MonoModal)
 public:
  static Ref<ModalReferralRewards> Make();
};

// Offers to post an invitation on the social network.
class ModalReferralQuick : public MonoModal {
  DESCRIBED(ModalReferralQuick, MonoModal)
 public:
  static Ref<ModalReferralQuick> Make();  // none unless the player is signed in there

  void tapShare();
};
