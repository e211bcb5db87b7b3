/*
 * Runs the dialog of the current puzzle, from the count of found pieces to the claim of the
 * reward. Make copies the running puzzle into the dialog, and detectState derives all that is
 * shown, the state included, from the player's rows. tapClaim sends the claim and lets detectState
 * decide again after the reply, so the state follows the rows and not the tap. Apart from that,
 * the dialog can ask the club for missing pieces. frame closes it as soon as the event is over, so
 * each callback has to reckon with a dialog that is gone.
 */
#include "economy/puzzles/ModalPuzzle.h"

#include "base/Numbers.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SettingHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/OstrandML.h"
#include "data/texts/Localization.h"
#include "economy/puzzles/ModalPuzzleBook.h"
#include "economy/puzzles/RunningPuzzle.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/Text.h"
#include "main_screen/arrival/MainObservers.h"
#include "server/commands/ServerBase.h"
#include "server/reports/AnalyticsWrapper.h"
#include "social/chat/SharedChatClient.h"
#include "social/clubs/Alliance.h"
#include "social/people/Refusal.h"

void ModalPuzzle::describe(Class<ModalPuzzle>& c) {
  c.field("gridExtraPieces", &ModalPuzzle::_gridExtraPieces)
      .field("timeLeftText", &ModalPuzzle::_timeLeftText);
  c.field("completionsText", &ModalPuzzle::_completionsText)
      .field("foundText", &ModalPuzzle::_foundText);
  c.field("puzzleAskButton", &ModalPuzzle::_puzzleAskButton);
  c.operation("tapClaim", &ModalPuzzle::tapClaim)
      .operation("tapAskPuzzle", &ModalPuzzle::tapAskPuzzle);
  c.operation("tapPuzzleBook", &ModalPuzzle::tapPuzzleBook)
      .operation("tapTimerLeftArea", &ModalPuzzle::tapTimerLeftArea);
  c.states<StateInProgress, StateReady, StateClaiming, StateComplete>();
}

Ref<ModalPuzzle> ModalPuzzle::Make() {
  auto puzzle = RunningPuzzle::Now();
  // Nothing is opened without a puzzle, since make and frame both rely on its event and
  // collection.
  if (!puzzle) return nullptr;
  auto dialog = openDialog<ModalPuzzle>("modal/modalPuzzle");
  dialog->make(*puzzle);
  return dialog;
}

void ModalPuzzle::make(const RunningPuzzle& puzzle) {
  _puzzle = puzzle;
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(puzzle.collection));
  detectState();
}

void ModalPuzzle::detectState() {
  // A completed puzzle counts as full whatever pieces are still held, so it reads 9/9 even if
  // found() would give less.
  const int found = _puzzle.completed() ? _puzzle.pieceCount() : _puzzle.found();
  _foundText->setText(std::to_string(found) + "/" + std::to_string(_puzzle.pieceCount()));
  const auto record = Game::Me->getRowSet("collections").getOrCreate(_puzzle.id());
  _completionsText->setText(Numbers::Grouped(record->getInt("completions")));
  _gridExtraPieces->clear();
  _gridExtraPieces->fillWith(_puzzle.extras());
  // askClub writes into the club's room, so the button shows only to members of a club.
  _puzzleAskButton->node().show(bool(Game::Me->alliance()));
  if (_puzzle.completed())
    toState<StateComplete>();
  else if (_puzzle.ready())
    toState<StateReady>();
  else
    toState<StateInProgress>();
}

void ModalPuzzle::frame() {
  MonoModal::frame();
  // Else it would offer a reward that nobody gives any more.
  if (!_puzzle.event->running()) return close();
  _countdown.show(*_timeLeftText, _puzzle.event->timeLeft());
}

// --- The reward ---

// In the club's own room, for all members. It goes out in English, and each of them reads it in his
// own language. The chat waits until a pack that was in the reward has been opened.
static void tellClub(const std::string& clubPoints) {
  auto club = Game::Me->alliance();
  if (!club) return;
  SharedChatClient::InjectMessage(
      SharedChatClient::MessageType::System, SharedChatClient::ClubRoom,
      Localization::Localize(
          Localization::PUZZLE_FINISH_RANK,
          {Game::Me->name(), club->defaultRow()->getString("puzzle_completed_count"), clubPoints,
           Game::Me->personal()->getString("puzzle_streak")}),
      false);
  // The message has already gone out here; without MainObservers only the opening of the chat is
  // left out.
  if (auto rewards = Context::Get<MainObservers>())
    rewards->whenIdle([] { SharedChatClient::OpenToTab(SharedChatClient::ClubRoom); });
}

// The club is told also when the dialog has been closed meanwhile.
void ModalPuzzle::tapClaim() {
  // Only StateReady lets a claim through. StateClaiming then turns further taps away until
  // detectState has run again.
  if (!state<StateReady>()) return;
  toState<StateClaiming>();
  const Action decide = later(this, [this] { detectState(); });
  auto answered = [decide, puzzle = _puzzle](const Held<ServerRequest>& reply) {
    // completed() is looked up when the reply comes, not at the tap. After a refusal decide leads
    // back to StateReady if the pieces are still all there and the puzzle is not completed, so
    // that the player can try again.
    if (toldOfRefusal(reply, puzzle.completed())) return decide();
    auto paid = OstrandML::Make(reply->field("paid"));
    AnalyticsWrapper::ItemsAcquired(AnalyticsWrapper::AcquisitionType::Soft, "puzzle_complete",
                                    paid);
    // decide waits for Deliver to call back, so the dialog stays in StateClaiming until then. The
    // reply is captured because clubPoints is read only at that point; if it yields no number, the
    // club reads 0.
    ModalItemsReceived::Deliver(*reply, paid, [decide, reply] {
      decide();
      tellClub(std::to_string(reply->field("clubPoints").toInt().value_or(0)));
    });
  };
  ServerBase::CollectionComplete(_puzzle.id(), answered);
}

// --- The other buttons ---

void ModalPuzzle::tapAskPuzzle() {
  // The question can outlast this dialog, which frame closes by itself, hence the callback through
  // later.
  ModalConfirm::Make(localized(Localization::PUZZLE_PIECE_ASK_CONFIRM), {},
                     later(this, [this] { askClub(); }), {}, localized(Localization::ASK),
                     localized(Localization::CLOSE));
}

// What the club reads stays English, as its members may speak any language.
void ModalPuzzle::askClub() {
  // 0: all that are missing.
  const auto most = size_t(SettingHelpers::settingInt("max_ask_puzzle_pieces"));
  // The loop picks by index, which goes row by row, but the set sorts by name. With a limit of 4
  // and no piece held, indices 0 to 3 are chosen, and the club reads "A1, A2, B1, C1."
  std::set<std::string> missing;
  for (int index = 0; index < _puzzle.pieceCount() && (!most || missing.size() < most); ++index)
    if (_puzzle.copies(index) == 0) missing.insert(RunningPuzzle::PieceName(index));
  // Also guards the full stop below: it replaces the comma after the last name, and without a name
  // it would overwrite the end of the request itself.
  if (missing.empty()) return;
  std::string text = Localization::PUZZLE_PIECE_ASK;
  for (const std::string& name : missing) text += " " + name + ",";
  text.back() = '.';
  _puzzleAskButton->setInteractable(false);
  // Nobody shall flood the chat.
  after(10, [this] { _puzzleAskButton->setInteractable(true); });
  SharedChatClient::InjectMessage(SharedChatClient::MessageType::User, SharedChatClient::ClubRoom,
                                  text, true);
}

void ModalPuzzle::tapPuzzleBook() { ModalPuzzleBook::Make(); }

void ModalPuzzle::tapTimerLeftArea() {
  ModalMessage::Make(localized("Complete this puzzle before time runs out to earn the reward!"));
}
