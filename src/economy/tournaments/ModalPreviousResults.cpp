/*
 * Plays the end of a tournament from a stored message. make() lays everything out unseen and asks
 * for the leaders; their reply starts reveal(), which strings the steps into one Sequence and
 * gives the button its touch back. tapContinue() then starts the flight of the prize and the
 * request for it together. Both end in endThread(), and the later of them closes the dialog, or
 * first explains why the prize was refused.
 */
#include "economy/tournaments/ModalPreviousResults.h"

#include "base/Dates.h"
#include "base/Json.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/TweenHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/MLDisplay.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/counters/Teletype.h"
#include "presentation/motion/CutOut.h"
#include "server/commands/ServerBase.h"

void ModalPreviousResults::describe(Class<ModalPreviousResults>& c) {
  using T = ModalPreviousResults;
  c.field("mlDisplay", &T::_mlDisplay).field("grid", &T::_grid).field("container", &T::_container);
  c.field("rewards", &T::_rewards).field("rankArea", &T::_rankArea);
  c.field("scoreArea", &T::_scoreArea).field("scoreValue", &T::_scoreValue);
  c.field("rankValue", &T::_rankValue)
      .field("tierName", &T::_tierName)
      .field("dataValue", &T::_dataValue);
  c.field("trophySpot", &T::_trophySpot).field("trophyFrame", &T::_trophyFrame);
  c.field("continueButton", &T::_continueButton).field("buttonContinue", &T::_buttonContinue);
  c.operation("tapContinue", &T::tapContinue);
}

Ref<ModalPreviousResults> ModalPreviousResults::Make(Held<OstrandRow> message) {
  const Value data = Json::ReadOrNone(message->getString("metadata"));
  auto tier = TypeSelect::Select("tiered_rewards", data["prize"].toInt().value_or(0));
  // Tested before the dialog opens, so an unknown prize leaves nothing on the screen. Callers must
  // be ready for null.
  if (!tier) return nullptr;
  auto dialog = openDialog<ModalPreviousResults>("modal/modalPreviousResults");
  dialog->make(std::move(message), data, std::move(tier));
  return dialog;
}

// Everything is there from the beginning, unseen, and appears step by step once the leaders have
// come.
void ModalPreviousResults::make(Held<OstrandRow> message, Value data, Held<TypeRow> tier) {
  _message = std::move(message);
  _data = std::move(data);
  _tier = std::move(tier);
  _model = CutOut::Place(_tier->getString("model"), *_trophySpot);
  for (const auto& part : {_container, _rewards, _rankArea, _scoreArea, _buttonContinue})
    part->alpha = 0;
  // Only reveal() gives the touch back, so the prize cannot be claimed before it has been
  // presented.
  _buttonContinue->touchable = false;
  _mlDisplay->show(_tier->getOML("payout"));

  constexpr int amount = 25;
  auto loaded = later(
      this, [this](const Held<ServerRequest>& reply) { reveal(reply->field("scores").list()); });
  ServerBase::EventLeaders(_data["eventId"].toInt().value_or(0), loaded, 0, amount, true, false);
}

// He sees it every day, so the steps overlap: the sheet comes with its leaders while the trophy
// rises, and the rest falls into place on it.
void ModalPreviousResults::reveal(const List& leaders) {
  _grid->fillWith(leaders);
  Sequence s;
  // The trophy must come first: the steps after it join the Sequence instead of appending to it,
  // so they overlap with its last movement rather than wait for its end.
  addTrophy(s);
  addSheet(s);
  addFacts(s);
  addPrize(s);
  // Stands before the fade, so the button takes taps as soon as it begins to appear.
  s.call(later(this, [this] { _buttonContinue->touchable = true; }));
  s.append(Tween::Fade(_buttonContinue, 1, 0.25f));
}

void ModalPreviousResults::addTrophy(Sequence& s) {
  TweenHelpers::AppendSound(s, "sfxTournyTrophyEntrance");
  s.append(Tween::Scale(_model, 0.5f, 0.5f).ease(Ease::OutBack));
  // The full turn is added to the present angle. As a target, 360 degrees would be the same
  // direction as 0.
  s.join(Tween::Turn(_model, {0, 360, 0}, 0.7f, Spin::Add));
  // Waits for the entrance turn of 0.7 seconds to end, so that two tweens do not turn the model at
  // once.
  s.call(later(this, [this] { CutOut::TurnForEver(_model, 10); }));
  // The frame only marks the goal: the spot with the trophy moves to its position and takes on its
  // scale.
  s.append(Tween::Anchored(_trophySpot, _trophyFrame->anchored(), 0.5f));
  s.join(Tween::Scale(_trophySpot, _trophyFrame->scale(), 0.5f));
}

void ModalPreviousResults::addSheet(Sequence& s) {
  constexpr float trophyIsAbove = 0.2f;
  Sequence sheet;
  // The texts start from within the sequence. Played while it is being built, they could run
  // before the sheet is visible.
  sheet.call(later(this, [this] {
    _tierName->play(_tier->getString("name"));
    // The message is sent just after the tournament's day has ended.
    _dataValue->play(Dates::Local(_message->getDouble("send_time") - 3600, DateForm::Long));
  }));
  s.join(sheet.append(Tween::Fade(_container, 1, 0.25f)).delay(trophyIsAbove));
}

static constexpr float betweenSteps = 0.1f;

void ModalPreviousResults::addFacts(Sequence& s) {
  auto add = [&](const Ref<Group>& area, const Ref<PolishingTextTween>& counter, const char* key) {
    Sequence fact;
    TweenHelpers::AppendSound(fact, "sfxTournyStatsAppearing");
    // The value is read while the sequence is built, but the counter starts only when its step
    // comes. A missing or unreadable value counts as 0.
    fact.call(later(this, [counter, value = _data[key].toInt().value_or(0)] {
      counter->setValue(value, PolishingTextTween::AnimationMode::Always);
    }));
    s.join(fact.append(Tween::Fade(area, 1, 0.25f)).delay(betweenSteps));
  };
  add(_scoreArea, _scoreValue, "score");
  add(_rankArea, _rankValue, "rank");
}

void ModalPreviousResults::addPrize(Sequence& s) {
  s.join(Tween::Fade(_rewards, 1, 0.25f).delay(betweenSteps));
  for (const Ref<Node>& item : _mlDisplay->chicklets()) {
    // Happens at once, while the sequence is still being built, so that each item is out of sight
    // until its own landing scales it up to 1.
    item->setScale(0);
    Sequence landing;
    TweenHelpers::AppendSound(landing, "sfxItemRecievedSlam");
    s.join(landing.append(Tween::Scale(item, 1, 0.25f).ease(Ease::OutBack)).delay(betweenSteps));
  }
}

// The letter may go only when its prize was handed over; else it waits in the inbox.
void ModalPreviousResults::tapContinue() {
  // Only the first tap passes. A second one would ask for the attachment again and let endThread()
  // count too far.
  if (std::exchange(_continued, true)) return;
  _continueButton->setInteractable(false);
  _mlDisplay->aToB(later(this, [this] { endThread(); }));
  const int id = _message->getInt("id");
  // Not wrapped in later(): once the prize is handed over the message has to be deleted even if
  // the dialog has gone. For that reason the id is copied, and the dialog is tested before it is
  // used.
  ServerBase::MessageOpenAttachment(id, [id, dialog = Ref(this)](const Held<ServerRequest>& reply) {
    // Code 1 alone counts as handed over; with any other code the message is not deleted.
    const bool taken = reply->code() == 1;
    if (taken) ServerBase::MessageDelete{id};
    if (dialog) dialog->attachmentOpened(taken);
  });
}

void ModalPreviousResults::attachmentOpened(bool taken) {
  // Set before endThread(), which decides by it if this is the last to end. If the flight is still
  // under way, the flag waits for it.
  _refused = !taken;
  endThread();
}

// It closes when both the flight and the answer have ended. The refusal of a prize that another
// device has taken brings the letter as it is now, or takes it away.
void ModalPreviousResults::endThread() {
  // From 2 the first to end leaves 1 and returns; the second reaches 0 and goes on. Either may be
  // first.
  if (--_threads > 0) return;
  if (!_refused) return close();
  const auto letter = Game::Me->getRowSet("messages").get(_message->getInt("id"));
  ModalMessage::Sorry(
      letter && !letter->getBool("att_opened")
          ? localized("Your prize could not be handed over.\nIt is waiting in your inbox.")
          : localized("You have already collected this."))
      ->onClose.listen(this, [this] { close(); });
}
