/*
 * Fills one letter's entry in the inbox and carries out the taps on it. The row that process
 * stores in _message is what the tap handlers and the attachment state read, so process has to run
 * first. Blocking, accepting an invitation and opening an attachment wait for the server, and the
 * entry can be gone by the time it answers; what runs then holds its own copy of the id, or a Ref
 * that is tested before use. From the tap on an attachment until its reveal is over or refused,
 * observers stay paused.
 */
#include "social/inbox/ChickletMessage.h"

#include <utility>

#include "base/Json.h"
#include "base/Numbers.h"
#include "base/Utf8.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/MonoModal.h"
#include "core/helpers/ConversionHelpers.h"
#include "core/helpers/FormatHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/expressions/OstrandML.h"
#include "data/rows/OstrandRow.h"
#include "data/tables/TypeRow.h"
#include "data/tables/TypeSelect.h"
#include "data/tables/TypeTable.h"
#include "data/texts/Localization.h"
#include "data/texts/LocalizationLoader.h"
#include "economy/puzzles/ModalPuzzleScrap.h"
#include "economy/puzzles/SharedPuzzleExchange.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "economy/rewards/ObserverPause.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "main_screen/events/EventSync.h"
#include "main_screen/settings/ModalSupport.h"
#include "server/commands/ServerBase.h"
#include "server/start/Config.h"
#include "server/transport/ServerRequest.h"
#include "server/transport/ServerTime.h"
#include "social/card/ModalPlayerCard.h"
#include "social/clubs/Alliance.h"
#include "social/clubs/ChickletAllianceSearch.h"
#include "social/friends/RelationDialogs.h"
#include "social/inbox/ModalMessageCompose.h"
#include "social/inbox/ModalMessages.h"
#include "social/people/Placeholders.h"
#include "social/people/Refusal.h"
#include "social/people/Relation.h"

void ChickletMessage::describe(Class<ChickletMessage>& c) {
  using T = ChickletMessage;
  c.field("_buttonReply", &T::_buttonReply)
      .field("_buttonReport", &T::_buttonReport)
      .field("_reply", &T::_reply);
  c.field("_buttonAcceptAllianceInvite", &T::_buttonAcceptAllianceInvite);
  c.operation("tapName", &T::tapName)
      .operation("tapReply", &T::tapReply)
      .operation("tapReport", &T::tapReport);
  c.operation("tapDelete", &T::tapDelete).operation("tapOpenAttachment", &T::tapOpenAttachment);
  c.operation("tapAcceptAllianceInvite", &T::tapAcceptAllianceInvite);
  c.states<StateNoAttachment, StateAttachmentReady, StateAttachmentOpened>();
}

// --- What it shows ---

// Names from the game's tables come in all languages, and numbers bare, since whoever reads may
// change the language.
static Map valuesOf(const OstrandRow& message) {
  Map values = Json::ReadOrNone(message.getString("vars")).map();
  for (size_t i = 0; i < values.size(); ++i) {
    // Maps become the text in the player's language and numbers become grouped text; values of
    // other kinds stay as they are.
    Value& value = values.valueAt(i);
    if (value.isMap())
      value = LocalizationLoader::InMyLanguage(value.map());
    else if (value.isNumber())
      value = Numbers::Grouped(value.toDouble().value_or(0));
  }
  return values;
}

// The game's own letters name a row of "message_templates". What players write never does.
std::string ChickletMessage::RenderMessageBody(const OstrandRow& row) {
  // A game letter with the body "12" takes its text from row 12 of the templates, while a player
  // who writes "12" is shown just that. A body that is no number, or has no such row, is used as
  // it stands. The values are filled in last, so that they also reach the placeholders of a
  // template.
  std::string body = row.getString("body");
  if (auto id = row.getBool("p2p") ? std::nullopt : Value(body).toInt())
    if (auto form = TypeSelect::Select("message_templates", *id)) body = form->getString("body");
  return withValues(body, valuesOf(row));
}

bool ChickletMessage::fromPlayer() const { return _message->getInt("sender") > 0; }

std::string ChickletMessage::attachment() const {
  // An empty text and "0" both count as nothing attached. With the single form "[]" for them,
  // determinAttachmentState needs one comparison, and tapOpenAttachment can read the result as
  // JSON.
  const std::string text = textForm((*_message)["attachment"]);
  return text.empty() || text == "0" ? "[]" : text;
}

Held<TieInDataSource> ChickletMessage::process(Held<TieInDataSource> source) {
  // Comes first, since fromPlayer, attachment and determinAttachmentState all read _message.
  _message = source->ostrandRow();
  // A send time ahead of the server time known here would give a negative age, so it counts as
  // zero.
  const int64_t age = std::max<int64_t>(0, ServerTime::Now() - _message->getLong("send_time"));
  const std::string from = fromPlayer() ? _message->getString("sender_name") : Config::AppName;
  source->set("from", localized(Localization::FROM, {from}));
  source->set("time", localized(Localization::TIME_AGO, {FormatHelpers::TimeToHuman(age, 2)}));
  source->set("body", RenderMessageBody(*_message)).set("attachment_oml", attachment());
  source->set("avatar", _message->getString("sender"));
  source->set("fromPlayer", fromPlayer()).set("fromGame", !fromPlayer());
  _buttonReply->show(fromPlayer());
  _buttonReport->show(fromPlayer());

  const std::string quoted = _message->getString("reply");
  // The length is that of the quote itself, since the localized text around it would never be
  // empty.
  _reply->node().show(Utf8::Length(quoted) >= 2);
  _reply->setText(localized(Localization::REPLY, {quoted}));
  const Value metadata = Json::ReadOrNone(_message->getString("metadata"));
  _buttonAcceptAllianceInvite->show(metadata["type"].text() == "allianceInvite");
  determinAttachmentState();
  return source;
}

void ChickletMessage::determinAttachmentState() {
  // Tested before att_opened, so that a letter without an attachment gets its own state whatever
  // that flag says.
  if (attachment() == "[]")
    toState<StateNoAttachment>();
  else if (_message->getBool("att_opened"))
    toState<StateAttachmentOpened>();
  else
    toState<StateAttachmentReady>();
}

// --- Answering, or not ---

void ChickletMessage::tapName() {
  if (fromPlayer()) ModalPlayerCard::Make(_message->getString("sender"), false);
}

void ChickletMessage::tapReply() {
  ModalMessageCompose::Make(_message->getString("sender"), "", _message->getInt("id"));
}

// Only builds the action; the caller runs it at once, as tapDelete does with the second pair of
// parentheses, or keeps it for an answer. The id is copied now, so the action needs neither this
// object nor its row later.
Action ChickletMessage::doDelete() {
  return [view = Ref<Node>(node()), id = _message->getInt("id")] {
    if (view) MonoTray::Drop(*view);
    ServerBase::MessageDelete{id};
  };
}

// The finger meant the letter that was here before.
bool ChickletMessage::isAnother() const {
  // Outside of an inbox nothing can have moved, so the tap counts.
  const auto* inbox = node().above<ModalMessages>();
  return inbox && inbox->hasJustMoved();
}

void ChickletMessage::tapDelete() {
  if (isAnother()) return;
  // An attachment that was not opened yet would be lost with the letter, so the player is told to
  // open it first.
  if (state<StateAttachmentReady>())
    ModalMessage::Make(localized(Localization::MESSAGE_OPEN_ATTACHMENT));
  else
    doDelete()();
}

// A letter whose writer could not be blocked stays, for another try.
void ChickletMessage::tapReport() {
  const auto writer = userOf(_message->getString("sender"));
  // Made before any dialog opens, as this entry may be gone when the player has decided.
  const Action remove = doDelete();
  // For those who read it, hence in English.
  const Action report = [writer, body = "Message: <br> \"" + RenderMessageBody(*_message) + "\""] {
    ModalSupport::Make(*writer, ModalSupport::ReportReason::Message, body);
  };
  // Runs the given step and then the removal, both only once the block has succeeded. Two of the
  // three choices use it: blocking with a notice, and blocking with a report. Reporting alone
  // removes the letter without waiting for a block.
  auto block = [writer, remove](Action then) {
    Relation::Block(writer->id(), [remove, then](bool done) {
      if (!done) return;
      then();
      remove();
    });
  };
  const Action blockAndTell = [block] {
    block([] { ModalMessage::Make(localized(Localization::MESSAGE_BLOCKED)); });
  };
  const Action reportOnly = [report, remove] {
    report();
    remove();
  };
  ModalBlockOrReport::Make(
      [blockAndTell] {
        ModalConfirm::Warn(localized(Localization::MESSAGE_BLOCK), localized("Block"),
                           blockAndTell);
      },
      reportOnly, [block, report] { block(report); });
}

void ChickletMessage::tapAcceptAllianceInvite() {
  constexpr int clubIsFull = -7;
  if (isAnother()) return;
  // Hidden before the request goes out, so that a second tap cannot accept the same invitation
  // again.
  _buttonAcceptAllianceInvite->hide();
  ServerBase::AllianceInviteAccept(
      _message->getInt("id"), [remove = doDelete()](const auto& reply) {
        // Membership needs both code 1 and a club on the player; with either missing, the message
        // below is that of a failure.
        auto club = reply->code() == 1 ? Game::Me->alliance() : nullptr;
        if (club) ChickletAllianceSearch::InvitationWasAccepted();
        // The letter goes whatever the code was. The outcome shown afterwards uses only the
        // captured club and flag, so it does not depend on the entry.
        remove();
        showOutcome(*reply, [club, isFull = reply->code() == clubIsFull] {
          if (club)
            ModalMessage::Make(localized("Accepted! You are now a member of {0}", {club->name()}));
          else
            ModalMessage::Sorry(
                localized(isFull ? "Could not join, club is full!" : "Could not join."));
        });
      });
}

// --- The attachment ---

static void releaseAfter(Ref<MonoModal> dialog, const Action& release) {
  // A dialog that is missing or already closing might never report its closing to a new listener,
  // and the observers would stay paused. So the release happens at once.
  if (!dialog || dialog->closing()) return release();
  dialog->onModalClose.listen(nullptr, release);
}

// The key has the puzzle, the piece and the event. A piece of an event that is over is only good
// for scrap.
static void revealPiece(const std::string& key, const Action& release) {
  // With the key "3|7|42", part(0) is puzzle 3, part(1) piece 7 and part(2) event 42. If the
  // current event is 43, then 42 < 43 and the piece goes to scrap; if it is 42, the piece is shown
  // in its puzzle. Without a current event there is nothing to show, but the release is still due.
  auto part = [&](int index) { return ConversionHelpers::intFromCommaList(key, index, '|'); };
  const auto puzzle = EventSync::Current(EventSync::Puzzle);
  if (!puzzle) return release();
  if (part(2) < puzzle->id()) return releaseAfter(ModalPuzzleScrap::Make(), release);
  SharedPuzzleExchange::MakeAnimationOnly(release, part(0), part(1), part(2));
}

static void revealAttachment(const Value& tokens, const Held<OstrandML>& paid,
                             const Action& release) {
  // Only a single puzzle piece has its own animation. Several tokens, even if a piece is among
  // them, go to the common dialog of items received.
  const Value& first = tokens.at(0);
  if (tokens.size() == 1 && first["type"].text() == "cell" &&
      first["rowSet"].text() == "collection_pieces")
    return revealPiece(textForm(first["rowKey"]), release);
  releaseAfter(ModalItemsReceived::Make(paid), release);
}

// After a refusal the letter can be opened again.
void ChickletMessage::tapOpenAttachment() {
  // Sets the flag and reads its old value in one step, so further taps are ignored until the
  // answer clears it.
  if (std::exchange(_opening, true)) return;
  const Value tokens = Json::ReadOrNone(attachment());
  auto answered = [view = Ref(this), message = _message, tokens,
                   release = pauseObservers()](const Held<ServerRequest>& reply) {
    if (view) {
      view->_opening = false;
      // Reads the row again, since the answer may have changed att_opened.
      view->determinAttachmentState();
    }
    // His other device may have opened the letter, and then thrown it away.
    const bool isGone = !message->rowSet().get(message->rowKey());
    if (toldOfRefusal(reply, isGone || message->getBool("att_opened"))) {
      if (isGone && view) view->doDelete()();
      // No reveal follows a refusal, so the pause has to end here.
      return release();
    }
    // What the server says it paid is what gets shown; the tokens of the letter only choose the
    // kind of reveal.
    const Held<OstrandML> paid = OstrandML::Make(reply->field("paid"));
    auto reveal = [tokens, paid, release] { revealAttachment(tokens, paid, release); };
    showOutcome(*reply, reveal, paid);
  };
  ServerBase::MessageOpenAttachment(_message->getInt("id"), answered);
}
