#pragma once
#include <string>

#include "core/dialogs/MonoModal.h"

class Text;
class ToggleStateButton;

// The player's name, the switches, the ways to sign in, and the doors to help, privacy and
// language.
class ModalSettings : public MonoModal {
  DESCRIBED(ModalSettings, MonoModal)
 public:
  static Ref<ModalSettings> Make();
  void make();

  void tapEditName();
  void tapNotifs();
  void tapFacebook();
  void tapApple();
  void tapRestore();
  void tapSupport();
  void tapPrivacyPolicy();
  void tapFAQ();
  void tapBonusCodes();
  void tapAchievements();
  void tapLanguage();

  // Asks for the name, beginning with this one, and saves it.
  static void editName(const std::string& text);

 private:
  static void saveName(const std::string& name);
  static void pickedLanguage(int id);
  void showSignIns();
  void showSwitches();  // as the rows and the device have them
  void setNotifs(bool on);
  void promptYes();

  Ref<Node> _facebook, _facebookConnected, _buttonFacebook, _apple, _appleConnected, _buttonApple;
  Ref<Node> _notifs, _devArea, _buttonRestore;
  Ref<ToggleStateButton> _buttonNotifs, _buttonMusic, _buttonSound, _buttonToast;
  Ref<Text> _name, _userId, _version;
};
