/*
 * Runs the dialog of the player's own club. StateLoading syncs the club and hands over to
 * loaded(), which takes _club, fills the fixed parts and lets the tabs switch between record,
 * members and activity log. An edit opens an editor, and its result goes through saveEdited(),
 * save() and saved(): sync, send, show again. The temporary texts and _joinRules are what a save
 * sends, while _club is what the dialog shows, so a refused edit disappears with the next
 * showRecord(). Leaving has its own path, which also closes the socket and tells the club panel.
 */
#include "social/clubs/ModalAllianceInfo.h"

#include "club_board/panel/SharedPanelClub.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SettingHelpers.h"
#include "core/lists/LazyFiller.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/SharedItemSwapper.h"
#include "core/widgets/ToggleStateGroup.h"
#include "data/binding/TieInDispatcher.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"
#include "main_screen/settings/ModalSetField.h"
#include "server/commands/Server.h"
#include "server/reports/AnalyticsWrapper.h"
#include "server/socket/SocketManager.h"
#include "social/clubs/ModalAllianceJoinRules.h"
#include "social/people/Refusal.h"

// Gives the states their way to the dialog and its private members, and a common order for lists.
class ModalAllianceInfo::ParentState : public MonoState {
 protected:
  ModalAllianceInfo& dialog() const { return *machine<ModalAllianceInfo>(); }
  std::vector<Held<OstrandRow>> newestFirst(std::string_view set, std::string_view column) const {
    // Within one second, ids tell what came later.
    return sortedBy(
        dialog()._club->getRowSet(set).toList(),
        [column](const OstrandRow& row) {
          // The id breaks ties: of two rows with time 100 and ids 7 and 9, the 9 comes first. A
          // row without an id counts as 0.
          return std::pair(row.getLong(column), row.nativeData()["id"].toLong().value_or(0));
        },
        true);
  }
};

class ModalAllianceInfo::StateLoading : public ParentState {
  void enter(const Map&) override {
    // The tabs read _club, which is null until loaded() has run; loaded() shows them again.
    dialog()._tabs->node().hide();
    ServerBase::AllianceSync(later(this, [this](const auto&) { dialog().loaded(); }));
  }
};

class ModalAllianceInfo::StateInfo : public ParentState {
  void enter(const Map&) override {
    dialog().showRecord();
    // Asked only while something is unseen, so that going back to this tab need not send it again.
    if (dialog()._club->hasUnseenNews()) ServerBase::AllianceSeenNews();  // they stand here
  }
};

class ModalAllianceInfo::StateMembers : public ParentState {
  void enter(const Map&) override {
    // The tray is cleared first, since this state fills it anew on every entry.
    MonoTray::LazyFiller::Make(*dialog()._members)
        ->clear()
        .fillWith(newestFirst("members", "last_active"))
        .fill();
    dialog().countMembers();
  }
};

class ModalAllianceInfo::StateActivityLog : public ParentState {
  void enter(const Map&) override {
    dialog()._gridActivityLog->clear();
    dialog()._gridActivityLog->fillWith(newestFirst("activity_log", "time"));
  }
};

void ModalAllianceInfo::describe(Class<ModalAllianceInfo>& c) {
  using T = ModalAllianceInfo;
  c.field("_name", &T::_name)
      .field("_memberCount", &T::_memberCount)
      .field("_passcode", &T::_passcode);
  c.field("_members", &T::_members).field("_gridActivityLog", &T::_gridActivityLog);
  c.field("_trophiesTray", &T::_trophiesTray).field("_tabs", &T::_tabs).field("_group", &T::_group);
  c.field("_editNameButton", &T::_editNameButton)
      .field("_editDescriptionButton", &T::_editDescriptionButton);
  c.field("_editPrivateDescriptionButton", &T::_editPrivateDescriptionButton);
  c.field("_joinRulesButton", &T::_joinRulesButton).field("_joinRulesText", &T::_joinRulesText);
  c.field("_passcodeArea", &T::_passcodeArea)
      .field("_buttonChangePasscode", &T::_buttonChangePasscode);
  c.field("_avatarAlliance", &T::_avatarAlliance);
  c.operation("getName", &T::getName)
      .operation("showInfo", &T::showInfo)
      .operation("showMembers", &T::showMembers);
  c.operation("tapEditName", &T::tapEditName)
      .operation("tapEditDescription", &T::tapEditDescription);
  c.operation("tapEditDescriptionPrivate", &T::tapEditDescriptionPrivate)
      .operation("tapSave", &T::tapSave);
  c.operation("tapChangeJoinRules", &T::tapChangeJoinRules)
      .operation("tapChangePasscode", &T::tapChangePasscode);
  c.operation("tapLeave", &T::tapLeave)
      .states<StateLoading, StateInfo, StateMembers, StateActivityLog>();
}

Ref<ModalAllianceInfo> ModalAllianceInfo::Make() {
  auto dialog = openDialog<ModalAllianceInfo>("modal/modalAllianceInfo");
  dialog->make();
  return dialog;
}

void ModalAllianceInfo::make() { toState<StateLoading>(); }

// --- What it shows ---

void ModalAllianceInfo::loaded() {
  // Taken after the sync, so that it is the club the player is in now and not the one he was in
  // when he tapped.
  _club = Game::Me->alliance();
  if (!_club) {  // put out since the panel last looked
    SharedPanelClub::ClubLeft();
    return close();
  }
  // A member may leave or be removed while the dialog is open; the count follows without a new
  // sync.
  _club->getRowSet("members").onDelete.listen(this, [this](OstrandRow&) { countMembers(); });
  // Trophies with an amount of 0 are left out.
  _trophiesTray->fillWith(_club->getRowSet("trophies").where("amount", ">", 0)->sort("sort_order"));
  _avatarAlliance->run({_club->id()});
  takeTexts();
  _tabs->node().show();
  _tabs->onToggleChanged.listen(this, [this](ToggleStateButton* tab) {
    // The tabs are told apart by their place under the parent: 0 is the record, 1 the members, and
    // what follows the log. Moving them in the layout changes what they open.
    if (tab->node().index() == 0) return showInfo();
    if (tab->node().index() == 1) return showMembers();
    toState<StateActivityLog>();
  });
}

void ModalAllianceInfo::showInfo() { toState<StateInfo>(); }
void ModalAllianceInfo::showMembers() { toState<StateMembers>(); }
std::string ModalAllianceInfo::getName() const { return _name->text(); }

// Shows the club as _club has it, and sets _joinRules back to the club's rule. saved() relies on
// this to undo a rule that was shown early but refused.
void ModalAllianceInfo::showRecord() {
  const std::string description = Alliance::InMyLanguage(_club->description()),
                    news = Alliance::InMyLanguage(_club->descriptionPrivate());
  // The news go out twice: "descriptionPrivate" has a placeholder when they are empty,
  // "privateMessage" carries the bare text.
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"name", _club->name()},
          {"description", description.empty() ? localized("No Club Description") : description},
          {"descriptionPrivate", news.empty() ? localized("No Club News") : news},
          {"privateMessage", news}}));
  _passcode->setText(_club->passcode());
  _joinRules = _club->joinRules();
  showJoinRule();

  // The rights are asked anew each time, since a sync may have brought the player another rank.
  _editNameButton->show(_club->allows("edit_name"));
  _editDescriptionButton->show(_club->allows("edit_description"));
  _editPrivateDescriptionButton->show(_club->allows("edit_news"));
  _joinRulesButton->show(_club->allows("edit_join_rules"));
  _buttonChangePasscode->show(_club->allows("reset_passcode"));
}

// The rule is an index into the labels: with rule 1, label 1 is shown and the others are hidden.
// The passcode appears only under the rule that uses it.
void ModalAllianceInfo::showJoinRule() {
  for (size_t rule = 0; rule < _joinRulesText.size(); ++rule)
    _joinRulesText[rule]->show(int(rule) == _joinRules);
  _passcodeArea->show(_joinRules == Alliance::WithPasscode);
}

void ModalAllianceInfo::countMembers() {
  // The text is optional here, unlike the other fields.
  if (_memberCount) _memberCount->setText(_club->membersText());
}

// --- Edits ---

void ModalAllianceInfo::takeTexts() {
  _tempName = _club->name();
  _tempDescription = _club->description();
  _tempClubDescription = _club->descriptionPrivate();
}

// Each save sends all three texts and the rule. What was not edited goes as the club has it now:
// another member may have changed it while the dialog lay open.
template <class T>
void ModalAllianceInfo::saveEdited(T ModalAllianceInfo::*what, const T& edited) {
  // Locked from here until saved() unlocks it, across both requests, so that no second edit starts
  // in between.
  _group->interactable = false;
  // The edited value is captured as a copy, because the answer first overwrites all four fields
  // with the club's. If someone changed the description while the player wrote a name, the save
  // sends that new description with his name.
  ServerBase::AllianceSync(later(this, [this, what, edited](const auto&) {
    takeTexts();
    _joinRules = _club->joinRules();
    // Must come after takeTexts() and the rule, or the edit would be overwritten by the old value.
    this->*what = edited;
    save();
  }));
}

void ModalAllianceInfo::tapEditName() {
  edit(&ModalAllianceInfo::_tempName, Localization::CHANGE_NAME,
       SettingHelpers::settingInt("alliance_name_max"),
       SettingHelpers::settingInt("alliance_name_min"));
}

void ModalAllianceInfo::tapEditDescription() {
  edit(&ModalAllianceInfo::_tempDescription, Localization::CHANGE_PUBLIC_DESCRIPTION,
       SettingHelpers::settingInt("alliance_desc_public_max"));
}

void ModalAllianceInfo::tapEditDescriptionPrivate() {
  edit(&ModalAllianceInfo::_tempClubDescription, Localization::CHANGE_PRIVATE_NEWS,
       SettingHelpers::settingInt("alliance_desc_private_max"));
}

// One editor for the three texts; the member pointer says which is shown and which the result goes
// to. The texts are refreshed first, so that the player starts from the club's present wording.
void ModalAllianceInfo::edit(std::string ModalAllianceInfo::*text, const char* title, int longest,
                             int shortest) {
  using Kind = ModalSetField::EditType;
  takeTexts();
  auto written = later(this, [this, text](const std::string& edited) { saveEdited(text, edited); });
  // A name is one line; both descriptions may have several.
  const Kind kind = text == &ModalAllianceInfo::_tempName ? Kind::SingleLine : Kind::MultiLine;
  ModalSetField::Make(this->*text, localized(title), written, kind, longest, shortest, true,
                      CanvasManager::Layer::Modal);
}

void ModalAllianceInfo::tapChangeJoinRules() {
  ModalAllianceJoinRules::Make(_joinRules, later(this, [this](int rule) {
                                 // Shown at once, before the server has agreed. The rule is also
                                 // passed along as a value, since saveEdited() sets _joinRules
                                 // back to the club's before it puts the edit in.
                                 _joinRules = rule;
                                 showJoinRule();
                                 saveEdited(&ModalAllianceInfo::_joinRules, rule);
                               }));
}

void ModalAllianceInfo::tapSave() {
  // Until loaded() has found a club there is nothing to save.
  if (_club) save();
}

void ModalAllianceInfo::save() {
  // saveEdited() has locked the group already, but tapSave() comes here directly.
  _group->interactable = false;
  ServerBase::AllianceUpdateInfo(_tempName, _tempDescription, _tempClubDescription, _joinRules,
                                 later(this, [this](const auto& reply) { saved(reply); }));
}

// Ends a save, whether it was accepted or not. The group is unlocked first, then the club is shown
// as it is known, and a refusal is explained after that.
void ModalAllianceInfo::saved(const Held<ServerRequest>& reply) {
  // The codes belong to this command; the one that founds a club uses another number for a
  // filtered name.
  constexpr int nameTaken = -2, profane = -5;
  _group->interactable = true;
  showRecord();
  const bool refused =
      toldOfRefusal(reply, {{nameTaken, localized(Localization::ALLIANCE_NAME_TAKEN)},
                            {profane, localized(Localization::FILTERED_NAME_WARNING)}});
  // Somebody else may have changed the club or the player's rank: the next try starts from there.
  if (refused) ServerBase::AllianceSync(later(this, [this](const auto&) { showRecord(); }));
}

void ModalAllianceInfo::tapChangePasscode() {
  auto reset = later(this, [this](const auto& reply) {
    // The new passcode is read from the club and not from the reply.
    if (!toldOfRefusal(reply)) _passcode->setText(_club->passcode());
  });
  ModalConfirm::Make(localized(Localization::PASSCODE_RESET_CONFIRM), {},
                     [reset] { ServerBase::AlliancePasscodeReset{reset}; });
}

// --- Leaving ---

void ModalAllianceInfo::tapLeave() {
  // Holds a Ref and checks it only for closing, so that the socket and the panel are dealt with
  // even if the dialog has gone before the answer.
  auto left = [dialog = Ref<MonoModal>(this)](const auto& reply) {
    // After a refusal the player is still a member, so connection, panel and dialog stay.
    if (toldOfRefusal(reply)) return;
    AnalyticsWrapper::Custom("leave_club");
    SocketManager::Close();
    SharedPanelClub::ClubLeft();
    if (dialog) dialog->close();
  };
  // The last member gets another question, because the club ends when he leaves.
  const bool isLast = _club->getRowSet("members").count() == 1;
  const std::string question =
      isLast ? localized("Do you want to leave your club?\n\nIt ends with you, its last member.")
             : localized(Localization::ALLIANCE_LEAVE_CONFIRM);
  ModalConfirm::Warn(question, localized("Leave"), [left] {
    // Sent after the player has confirmed, and ahead of the request to leave.
    Server::ClubReset();
    ServerBase::AllianceLeave{left};
  });
}
