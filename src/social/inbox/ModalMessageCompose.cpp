/*
 * Lets the player write a letter, choose who gets it and send it. Make prepares the dialog, with
 * the recipient and the quoted letter if they are given; otherwise tapSelect brings the recipient.
 * The length display and the send button both depend on updateLength, which therefore runs after
 * each change of the text or of _sending. The dialog closes only when the server has accepted the
 * letter.
 */
#include "social/inbox/ModalMessageCompose.h"

#include "base/Utf8.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Text.h"
#include "main_screen/avatars/SharedAvatar.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerRequest.h"
#include "social/friends/ModalFriends.h"
#include "social/inbox/ChickletMessage.h"
#include "social/people/Refusal.h"
#include "social/people/Relation.h"

void ModalMessageCompose::describe(Class<ModalMessageCompose>& c) {
  using T = ModalMessageCompose;
  c.field("_textInput", &T::_textInput)
      .field("_charCount", &T::_charCount)
      .field("_replyText", &T::_replyText);
  c.field("_buttonSend", &T::_buttonSend)
      .field("_buttonSelect", &T::_buttonSelect)
      .field("_avatar", &T::_avatar);
  c.operation("updateLength", &T::updateLength)
      .operation("tapSelect", &T::tapSelect)
      .operation("tapSend", &T::tapSend);
}

Ref<ModalMessageCompose> ModalMessageCompose::Make(const std::string& prefillRecipient,
                                                   const std::string& prefillBody,
                                                   std::optional<int> replyTo) {
  auto dialog = openDialog<ModalMessageCompose>("modal/modalMessageCompose");
  // The limit and the text are set before updateLength below, which shows both.
  dialog->_textInput->setLimit(SettingHelpers::settingInt("message_p2p_max_length"));
  dialog->_textInput->setText(prefillBody);
  dialog->_buttonSelect->show(prefillRecipient.empty());
  if (!prefillRecipient.empty()) dialog->setRecipient(prefillRecipient);
  dialog->quote(replyTo);
  dialog->updateLength();
  return dialog;
}

void ModalMessageCompose::quote(std::optional<int> replyTo) {
  constexpr size_t longest = 70;
  // The letter may have been deleted meanwhile. Then no quote is shown and _replyTo stays empty,
  // so the new letter goes out as one that answers nothing.
  auto letter = replyTo ? Game::Me->getRowSet("messages").get(*replyTo) : nullptr;
  _replyText->node().show(bool(letter));
  if (!letter) return;
  _replyTo = replyTo;
  std::string body = ChickletMessage::RenderMessageBody(*letter);
  // Counted by Utf8 and not in bytes, so that no character is cut in two: of a body of 100, the
  // first 70 remain, followed by three dots.
  if (Utf8::Length(body) >= longest) body = Utf8::Cut(body, longest) + "...";
  _replyText->setText(localized(Localization::REPLY, {body}));
}

void ModalMessageCompose::updateLength() {
  const size_t length = Utf8::Length(_textInput->text());
  _charCount->setText(std::to_string(length) + "/" + std::to_string(_textInput->limit()));
  // Spaces alone enable the button, since the text is not trimmed here; tapSend trims it and asks
  // for a text.
  _buttonSend->setInteractable(!_sending && !_textInput->text().empty());
}

void ModalMessageCompose::tapSelect() {
  ModalFriends::Make(ModalFriends::Mode::Select, later(this, [this](Held<User> chosen) {
                       // The choice can come back empty, and then the recipient stays as it was.
                       if (chosen) setRecipient(chosen->id());
                     }));
}

void ModalMessageCompose::setRecipient(const std::string& userId) {
  // Set before the row is there, so the letter can be sent while the name and the avatar are still
  // being fetched.
  _recipient = userOf(userId);
  if (_recipient->defaultRow()) return showRecipient();
  ServerBase::FetchObject(userId, User::ObjectType,
                          later(this, [this](const auto&) { showRecipient(); }));
}

void ModalMessageCompose::showRecipient() {
  _avatar->node().show();
  // Uses _recipient and not the user that was asked for, so a late answer to an earlier choice
  // still shows the latest one.
  _avatar->make(_recipient->id());
  node().need<TieInDispatcher>().dispatch(
      std::make_shared<TieInDataSource>(Map{{"name", _recipient->name()}}));
}

// A letter that is refused stays as it was written.
void ModalMessageCompose::tapSend() {
  const std::string text = Utf8::Trim(_textInput->text());
  // A missing text is named first, even if the recipient is missing too.
  if (text.empty() || !_recipient) {
    ModalMessage::Sorry(localized(text.empty() ? Localization::MESSAGE_ENTER_PROMPT
                                               : Localization::RECIPIENT_ENTER_PROMPT));
    return;
  }
  _sending = true;
  // Disables the button while the letter is on its way, so that it is not sent twice.
  updateLength();
  // The player may close the dialog before the answer comes. The recipient's id is captured on its
  // own, so that afterLetter can still handle the reply.
  auto afterSend = [dialog = Ref(this), to = _recipient->id()](const Held<ServerRequest>& reply) {
    if (dialog) {
      dialog->_sending = false;
      dialog->updateLength();
    }
    if (dialog && reply->code() == 1) dialog->close();
    afterLetter(to, localized(Localization::MESSAGE_SENT))(reply);
  };
  // An id of -1 stands for a letter that answers no other.
  ServerBase::MessageCompose(_recipient->id(), text, _replyTo.value_or(-1), afterSend);
  SoundPlayer::PlaySound("sfxSendMail");
}
