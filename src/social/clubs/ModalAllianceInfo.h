/*
 * Declares the dialog of the player's own club, whose states are the loading phase and three tabs.
 * They are nested classes defined beside the methods, so that they can reach its private members.
 * Edits pass through the temporary texts and the rule, while the display is drawn from _club.
 */
#pragma once
#include "core/dialogs/MonoModal.h"
#include "social/clubs/Alliance.h"

class Alliance;
class Group;
class MonoTray;
class ServerRequest;
class SharedItemSwapper;
class Text;
class ToggleStateGroup;

// The player's own club: its record, members and history, with the buttons that his rank allows.
class ModalAllianceInfo : public MonoModal {
  DESCRIBED(ModalAllianceInfo, MonoModal)
 public:
  static Ref<ModalAllianceInfo> Make();
  void make();

  std::string getName() const;
  void showInfo();
  void showMembers();
  void tapEditName();
  void tapEditDescription();
  void tapEditDescriptionPrivate();
  void tapChangeJoinRules();
  void tapChangePasscode();
  void tapLeave();
  void tapSave();

 private:
  class ParentState;
  class StateLoading;
  class StateInfo;
  class StateMembers;
  class StateActivityLog;

  void loaded();
  void showRecord();
  void showJoinRule();
  void countMembers();
  void takeTexts();
  // The member pointer picks one of the three temporary texts. With no minimum given, an empty
  // text is within the limits.
  void edit(std::string ModalAllianceInfo::*text, const char* title, int longest, int shortest = 0);
  // Serves the texts and the int of the join rule alike.
  template <class T>
  void saveEdited(T ModalAllianceInfo::*what, const T& edited);
  void save();
  void saved(const Held<ServerRequest>& reply);

  // Null until loaded(), and still null when the player turns out to have no club.
  Held<Alliance> _club;
  // Index of a label in _joinRulesText, and part of what a save sends.
  int _joinRules = 0;
  // What the next save sends; the last are the news.
  std::string _tempName, _tempDescription, _tempClubDescription;

  Ref<Text> _name, _memberCount, _passcode;
  Ref<MonoTray> _members, _gridActivityLog, _trophiesTray;
  Ref<ToggleStateGroup> _tabs;
  Ref<Node> _editNameButton, _editDescriptionButton, _editPrivateDescriptionButton,
      _joinRulesButton;
  Ref<Node> _passcodeArea, _buttonChangePasscode;
  // In the order of the rules' numbers.
  std::vector<Ref<Node>> _joinRulesText;
  Ref<SharedItemSwapper> _avatarAlliance;
  Ref<Group> _group;
};
