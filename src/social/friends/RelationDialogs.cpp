/*
 * Holds three dialogs for ending contact with a player or reporting him. ModalUnfriend carries out
 * the unfriending and blocking itself, ModalBlockOrReport merely runs what its caller passed in,
 * and ModalReportUser collects a reason first. Reports from the first and the last go on to
 * ModalSupport.
 */
#include "social/friends/RelationDialogs.h"

#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/root/User.h"
#include "core/widgets/ToggleStateButton.h"
#include "core/widgets/ToggleStateGroup.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "main_screen/settings/ModalSupport.h"
#include "server/commands/ServerBase.h"
#include "social/people/Relation.h"

// --- Unfriend ---

void ModalUnfriend::describe(Class<ModalUnfriend>& c) {
  using T = ModalUnfriend;
  c.field("_title", &T::_title).field("_body", &T::_body).field("_group", &T::_group);
  c.field("_buttonUnfriend", &T::_buttonUnfriend).operation("tapUnfriend", &T::tapUnfriend);
  c.operation("tapBlock", &T::tapBlock)
      .operation("tapReport", &T::tapReport)
      .operation("tapCancel", &T::tapCancel);
}

Ref<ModalUnfriend> ModalUnfriend::Make(Held<User> who) {
  auto dialog = openDialog<ModalUnfriend>("modal/modalUnfriend");
  // The relation is read once, on opening. For anybody but a friend the button to unfriend is
  // hidden and the texts speak of blocking and reporting instead.
  const bool friends = Relation::With(who->id()) == Relation::Friend;
  dialog->_who = who;
  dialog->_title->setText(localized(friends ? "Remove Friend" : "Block Or Report"));
  dialog->_body->setText(localized(friends ? "Would you like to remove {0} as a friend?"
                                           : "Would you like to block or report {0}?",
                                   {who->name()}));
  dialog->_buttonUnfriend->show(friends);
  // Only the user id is handed over, under "avatar"; views bound to that name get it through the
  // dispatcher.
  dialog->node().need<TieInDispatcher>().dispatch(
      std::make_shared<TieInDataSource>(Map{{"avatar", who->id()}}));
  return dialog;
}

void ModalUnfriend::tapUnfriend() {
  // Turned off while the server is asked, so that no second command can be sent from this group.
  _group->interactable = false;
  Relation::End<ServerBase::FriendListUnfriend>(_who->id(), later(this, [this] { close(); }));
}

void ModalUnfriend::tapBlock() {
  _group->interactable = false;
  // Not wrapped in later, unlike the unfriending above: the player should learn that the block
  // succeeded even if this dialog has gone by then. Hence the message comes before the test of
  // dialog, and everything that touches the dialog after it.
  Relation::Block(_who->id(), [dialog = Ref(this)](bool done) {
    if (done) ModalMessage::Make(localized(Localization::PLAYER_BLOCKED));
    if (!dialog) return;
    // If the block fails the dialog stays open, and its buttons must work again for another try.
    dialog->_group->interactable = true;
    if (done) dialog->close();
  });
}

void ModalUnfriend::tapReport() {
  ModalSupport::Make(*_who, ModalSupport::ReportReason::Generic);
  close();
}

// --- Block or report ---

void ModalBlockOrReport::describe(Class<ModalBlockOrReport>& c) {
  using T = ModalBlockOrReport;
  c.operation("tapBlock", &T::tapBlock)
      .operation("tapReport", &T::tapReport)
      .operation("tapBoth", &T::tapBoth);
}

Ref<ModalBlockOrReport> ModalBlockOrReport::Make(Action block, Action report, Action both) {
  auto dialog = openDialog<ModalBlockOrReport>("modal/modalBlockOrReport");
  dialog->_block = std::move(block);
  dialog->_report = std::move(report);
  dialog->_both = std::move(both);
  return dialog;
}

// Calls the action without testing it, so the caller has to pass all three to Make. The dialog
// closes after the action has run.
void ModalBlockOrReport::choose(const Action& action) {
  action();
  close();
}

// --- Report ---

void ModalReportUser::describe(Class<ModalReportUser>& c) {
  c.field("_toggles", &ModalReportUser::_toggles)
      .operation("tapReport", &ModalReportUser::tapReport);
}

Ref<ModalReportUser> ModalReportUser::Make(Held<User> who) {
  auto dialog = openDialog<ModalReportUser>("modal/modalReportUser");
  dialog->_who = std::move(who);
  dialog->_toggles->onToggleChanged.listen(
      dialog.get(), [dialog](ToggleStateButton* on) { dialog->toggleChanged(on); });
  return dialog;
}

// Toggles are told apart by the names of their nodes, so renaming one in the layout breaks its
// choice. Any other name leaves the reason as it was, and until a toggle reports, that is Image.
void ModalReportUser::toggleChanged(ToggleStateButton* button) {
  if (button->node().name == "toggleChat") _reason = ModalSupport::ReportReason::Chat;
  if (button->node().name == "toggleImage") _reason = ModalSupport::ReportReason::Image;
}

void ModalReportUser::tapReport() {
  ModalSupport::Make(*_who, _reason);
  close();
}
