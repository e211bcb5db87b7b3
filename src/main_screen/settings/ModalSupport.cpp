/*
 * Sends a letter to support or a report about another player. Both kinds of Make() begin with
 * Open(); a letter then gets its categories from the tables, while a report has a fixed category
 * and subject. tapSend() checks the input, and send() locks the dialog until the reply, which
 * either closes it or unlocks it for another try. _issueIds runs parallel to the options shown, so
 * the two must be filled together.
 */
#include "main_screen/settings/ModalSupport.h"

#include "base/Utf8.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/ConversionHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/helpers/TextHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDispatcher.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/Group.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Text.h"
#include "main_screen/sync/InformationTracker.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"
#include "social/people/Refusal.h"

// The dialog can also be opened on the loading screen, when there may be no player yet; callers
// must expect null.
static Held<OstrandRow> personalRow() {
  return Game::Me ? Game::Me->getRowSet("personal").get() : nullptr;
}

void ModalSupport::describe(Class<ModalSupport>& c) {
  c.field("_faqArea", &ModalSupport::_faqArea).field("_email", &ModalSupport::_email);
  c.field("_subject", &ModalSupport::_subject).field("_message", &ModalSupport::_message);
  c.field("_issue", &ModalSupport::_issue)
      .field("_charactersRemaining", &ModalSupport::_charactersRemaining);
  c.operation("messageEdited", &ModalSupport::messageEdited)
      .operation("tapSend", &ModalSupport::tapSend);
  c.operation("tapFAQ", &ModalSupport::tapFAQ)
      .global("Make", static_cast<Ref<ModalSupport> (*)()>(&ModalSupport::Make));
}

// The part that letters and reports have in common.
Ref<ModalSupport> ModalSupport::Open(bool report) {
  auto dialog = openDialog<ModalSupport>("modal/modalSupport");
  // The help link is left out of reports, and also where the setting holds no address.
  dialog->_faqArea->show(!report && !SettingHelpers::settingString(Setting::HelpUrl).empty());
  // An address of "0" stands for none and is not put in the field.
  if (auto personal = personalRow(); personal && personal->getString("email") != "0")
    dialog->_email->setText(personal->getString("email"));
  dialog->node().need<TieInDispatcher>().dispatch(
      std::make_shared<TieInDataSource>(Map{{"field", report ? "inset_oat" : "input"},
                                            {"ink", report ? "ink_soft" : "ink"}}));
  // Sets the counter once before anything is typed.
  dialog->messageEdited();
  return dialog;
}

Ref<ModalSupport> ModalSupport::Make() {
  auto dialog = Open(false);
  dialog->offerCategories();
  return dialog;
}

// Without tables, on the loading screen, there is one category for all.
void ModalSupport::offerCategories() {
  std::vector<std::string> names;
  if (auto categories = TypeSelect::Select("support_categories")) {
    // Name and id are added in the same step to keep both lists in line. With visible categories 2
    // and 5, position 1 in the list sends id 5.
    for (TypeRow& category : categories->where("visible", "=", 1)) {
      names.push_back(category.getString("name"));
      _issueIds.push_back(category.id());
    }
  }
  // Also reached when the table exists but has no visible category, so the list is never empty and
  // position 0 has an id.
  if (names.empty()) {
    names = {localized("I have a question")};
    _issueIds = {1};
  }
  _issue->setOptions(std::move(names));
}

Ref<ModalSupport> ModalSupport::Make(const User& reported, ReportReason reason,
                                     const std::string& additionalInfo) {
  constexpr int reportCategory = 7;
  // Indexed by ReportReason, so the order here must follow that enum.
  constexpr const char* subjects[] = {"Inappropriate Behaviour", "Inappropriate Chat Messages",
                                      "Inappropriate Messages", "Inappropriate Image"};
  auto dialog = Open(true);
  dialog->_reportedId = ConversionHelpers::ToInt32(reported.id());
  dialog->_additionalInfo = additionalInfo;
  dialog->_subject->setText(
      size_t(reason) < std::size(subjects) ? localized(subjects[size_t(reason)]) : "");
  dialog->_subject->editable = false;
  dialog->_message->setPlaceholder(localized("Please enter any additional information."));
  // One id for the one option: position 0 gives category 7, and the list is locked so that it
  // stays there.
  dialog->_issueIds = {reportCategory};
  dialog->_issue->setOptions({localized("Report User")});
  dialog->_issue->setInteractable(false);
  return dialog;
}

void ModalSupport::messageEdited() {
  // Counts characters, not bytes, in the same way as the length check in tapSend().
  _charactersRemaining->setText(
      std::to_string(_message->limit() - int(Utf8::Length(_message->text()))));
}

// An address that the player gives here is kept for the next time, unless he has set one himself.
void ModalSupport::tapSend() {
  // Tested here as well as through the Group, so that a tap which still gets through sends
  // nothing.
  if (_buttonLock) return;
  if (!TextHelpers::isEmailValid(_email->text())) {
    ModalMessage::Sorry(localized("Please enter a valid email so we can reply."));
    return;
  }
  // Comes after the email check, so only a valid address is kept, and before the length check, so
  // it is kept even when the text is still too short. Without a personal row there is nothing to
  // compare with, and it is skipped.
  if (auto personal = personalRow(); personal && !InformationTracker::ContactSetByPlayer(*personal))
    ServerBase::SetContactInfo(_email->text(), "", "", InformationTracker::ByPlayer);
  const bool longEnough = int(Utf8::Length(_subject->text())) >= _minSubjectLength &&
                          int(Utf8::Length(_message->text())) >= _minMessageLength;
  if (longEnough)
    send();
  else
    ModalMessage::Sorry(
        localized(Localization::SUPPORT_SUBJECT_INVALID, {_minSubjectLength, _minMessageLength}));
}

// Nothing can be tapped until the answer has come, so that it is sent once.
void ModalSupport::send() {
  auto lock = [](ModalSupport& dialog, bool locked) {
    dialog._buttonLock = locked;
    dialog.node().need<Group>().interactable = !locked;
  };
  // The dialog may be gone when the reply comes, so it is tested before each use, while the
  // outcome is told in any case. After success the lock is not lifted, as the dialog closes.
  auto answered = [dialog = Ref(this), lock](const Held<ServerRequest>& reply) {
    const bool sent = reply->code() == 1;
    if (dialog && sent) dialog->close();
    if (dialog && !sent) lock(*dialog, false);
    if (toldOfRefusal(reply, false, localized("Your message was not sent. Please try again.")))
      return;
    showOutcome(*reply, [] { ModalMessage::Make(localized(Localization::SUPPORT_SENT_SUCCESS)); });
  };
  std::string text = _message->text();
  // Added only now, so the player does not see it in the field and it counts neither for the
  // minimum length nor for the counter.
  if (!_additionalInfo.empty()) text += "<br><br> Additional Info: <br>" + _additionalInfo;
  // Locked before the request goes out, so that the unlocking in the reply handler cannot be
  // undone by a lock that comes later.
  lock(*this, true);
  ServerBase::SupportTicketCreate(std::to_string(_issueIds.at(size_t(_issue->position()))),
                                  _subject->text(), text, _email->text(), _reportedId, answered);
}

void ModalSupport::tapFAQ() {
  PlatformHelpers::OpenUrl(SettingHelpers::settingString(Setting::HelpUrl));
}
