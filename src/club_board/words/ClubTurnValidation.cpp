/*
 * Finds the words that freshly laid tiles form on the club board, decides whether the play may
 * stand, prices it and sends it to the server. objection() is the one verdict: it checks the
 * placement, then the words from placedWords(), and both points() and submit() rest on it. A
 * submission turns board input off and holds replies back; afterSubmit() then either locks the
 * tiles and starts the reward, which gives input back at its end, or undoes both at once and says
 * why.
 */
#include "club_board/words/ClubTurnValidation.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/Json.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Utf8.h"
#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardCell.h"
#include "club_board/board/ClubBoardManager.h"
#include "club_board/board/ClubMediator.h"
#include "club_board/board/ClubTile.h"
#include "club_board/panel/ClubSlidingPanel.h"
#include "club_board/touch/ClubBoardMotor.h"
#include "club_board/views/SharedClubBoardCell.h"
#include "club_board/words/SharedClubSubmitReward.h"
#include "core/canvas/CanvasManager.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/rows/OstrandRow.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "match/words/TurnValidation.h"
#include "server/commands/Server.h"
#include "server/reports/AnalyticsWrapper.h"
#include "server/socket/SocketManager.h"
#include "server/transport/ServerRequest.h"
#include "social/clubs/Alliance.h"

using Problem = ClubTurnValidation::TilePlacementProblem;

void ClubTurnValidation::describe(Class<ClubTurnValidation>& c) {
  c.operation("syncBoard", &ClubTurnValidation::syncBoard)
      .operation("submit", &ClubTurnValidation::submit);
}

void ClubTurnValidation::start() {
  // _pause is empty until the first submit, hence the check. A reload may cut the reward short
  // before it has released the replies, so they are released here.
  Game::OnBeforeSceneReload->listen(this, [this] {
    if (_pause) _pause();
  });
}

void ClubTurnValidation::whenPlayChanges(const Action& action) {
  for (Event<>* changed : {&onSubmitted, &ClubMediator::onTilePlayed.get()})
    changed->listen(this, action);
}

// --- Words ---

std::string ClubTurnValidation::ClubWord::text() const {
  std::string text;
  for (const ClubTile* tile : tiles) text += tile->letter;
  return text;
}

int ClubTurnValidation::ClubWord::points() const {
  // Letter multipliers count per tile; word multipliers multiply each other and apply to the whole
  // sum. Tiles worth 1, 3 and 2, with a doubled letter under the 3 and word factors 2 and 3 on two
  // cells, give (1 + 6 + 2) * 6 = 54.
  int sum = 0, factor = 1;
  for (const ClubTile* tile : tiles) {
    sum += tile->value * tile->cell->letterMultiplier();
    factor *= tile->cell->wordMultiplier();
  }
  return sum * factor;
}

void ClubTurnValidation::WordCollection::addWord(ClubWord word) {
  // A laid tile with no neighbour across the line yields a run of one letter, which is no word and
  // must not count as invalid.
  if (word.length() > 1)
    (TurnValidation::IsWord(word.text()) ? valid : invalid).push_back(std::move(word));
}

int ClubTurnValidation::WordCollection::points() const {
  int sum = 0;
  for (const ClubWord& word : valid) sum += word.points();
  return sum;
}

int ClubTurnValidation::WordCollection::longest() const {
  int length = 0;
  for (const ClubWord& word : valid) length = std::max(length, word.length());
  return length;
}

ClubTurnValidation::Tiles ClubTurnValidation::getPlacedTiles() const {
  auto board = ClubBoardManager::Board();
  return board ? board->getPlacedTiles() : Tiles();
}

ClubTurnValidation::ClubWord ClubTurnValidation::expandFromCell(const ClubBoardCell& cell,
                                                                Orientation orientation) const {
  const ClubBoard& board = *ClubBoardManager::Board();
  // A missing cell and an empty one both answer null and so end the run. Vertical steps lower the
  // row, since words read from the top and rows count upwards.
  auto tileAt = [&](int step) -> ClubTile* {
    const ClubBoardCell* other = orientation == Orientation::Horizontal
                                     ? board.getCell(cell.col + step, cell.row)
                                     : board.getCell(cell.col, cell.row - step);
    return other ? other->tile.get() : nullptr;
  };
  // First back to the start of the run, then forward to its end. With tiles in columns 3 to 5 and
  // the cell in column 5, step goes back to -2 and the word takes steps -2 to 0.
  int step = 0;
  while (tileAt(step - 1)) --step;
  ClubWord word;
  for (; tileAt(step); ++step) word.tiles.push_back(tileAt(step));
  return word;
}

// The word along the line of the laid tiles, and those that cross it. For a single tile the longer
// one is the main word.
ClubTurnValidation::WordCollection ClubTurnValidation::placedWords() const {
  const Tiles placed = getPlacedTiles();
  WordCollection words;
  if (placed.empty()) return words;
  // Comparing two tiles is enough only if all lie in one line, which objection() has checked
  // before it comes here. A single tile is read as horizontal to begin with.
  const bool across = placed.size() == 1 || placed[0]->cell->row == placed[1]->cell->row;
  words.primaryWord =
      expandFromCell(*placed[0]->cell, across ? Orientation::Horizontal : Orientation::Vertical);
  words.addWord(words.primaryWord);
  for (const ClubTile* tile : placed) {
    ClubWord cross =
        expandFromCell(*tile->cell, across ? Orientation::Vertical : Orientation::Horizontal);
    // If a single tile makes a run of 2 across and 4 down, the one down becomes the main word; at
    // equal length the one across stays. It is copied, as cross is moved away next.
    if (placed.size() == 1 && cross.length() > words.primaryWord.length())
      words.primaryWord = cross;
    words.addWord(std::move(cross));
  }
  return words;
}

ClubTurnValidation::Tiles ClubTurnValidation::expandedTiles() const {
  Tiles tiles;
  for (const ClubWord& word : placedWords().valid)
    tiles.insert(tiles.end(), word.tiles.begin(), word.tiles.end());
  return tiles;
}

std::vector<std::string> ClubTurnValidation::findAllWords(const std::string& letters) {
  return TurnValidation::FindAllWords(letters, 2);
}

// --- The verdict ---

Problem ClubTurnValidation::validTilePlacement() const {
  const Tiles placed = getPlacedTiles();
  if (placed.empty()) return Problem::NonePlaced;
  const ClubBoardCell& first = *placed[0]->cell;
  const bool across =
      std::ranges::all_of(placed, [&](ClubTile* tile) { return tile->cell->row == first.row; });
  const bool down =
      std::ranges::all_of(placed, [&](ClubTile* tile) { return tile->cell->col == first.col; });
  if (!across && !down) return Problem::Straight;

  // The run passes through locked tiles but not over gaps. Tiles laid in columns 2 and 4 with a
  // locked one in 3 give 2 of 2 in hand; with column 3 empty, the run from column 2 finds 1 of 2
  // and the play is refused.
  const Tiles line =
      expandFromCell(first, across ? Orientation::Horizontal : Orientation::Vertical).tiles;
  if (size_t(std::ranges::count(line, true, &ClubTile::inHand)) < placed.size())
    return Problem::ConnectEachOther;

  // One tile on the start cell or beside a locked tile is enough, as the check above has tied the
  // others to it.
  auto anchored = [](ClubTile* tile) {
    return tile->cell->special == ClubBoardCell::ClubSpecial::Start ||
           std::ranges::any_of(tile->cell->neighbors(), &ClubBoardCell::holdsLockedTile);
  };
  return std::ranges::any_of(placed, anchored) ? Problem::None : Problem::ConnectExisting;
}

// None for a valid play. "" is one that has nothing to tell.
std::optional<std::string> ClubTurnValidation::objection() const {
  // Each problem except None needs a text here, as at() throws for a missing key.
  static const std::map<Problem, const char*> texts{
      {Problem::NonePlaced, "Put letters on the board to make words."},
      {Problem::Straight, "All letters must be placed in a single line."},
      {Problem::ConnectExisting, "You must connect your word to letters already on the board."},
      {Problem::ConnectEachOther, "Letters placed on the board must touch another letter."}};
  const Problem problem = validTilePlacement();
  if (problem != Problem::None) return localized(texts.at(problem));
  const WordCollection words = placedWords();
  if (words.containInvalid())
    return localized("{0} is not a real word.", {words.invalid[0].text()});
  const int shortest = SettingHelpers::settingInt(Setting::ClubWordMin);
  // Only the longest valid word must reach the minimum. A lone tile that makes no word has
  // longest() 0, so a minimum of 1 or more stops it here; the empty reason below is reached only
  // with a minimum of 0 or less.
  if (words.longest() < shortest)
    return localized(Localization::CLUB_WORD_LENGTH, {Numbers::Grouped(shortest)});
  return words.valid.empty() ? std::optional<std::string>("") : std::nullopt;
}

std::optional<ClubTurnValidation::WordCollection> ClubTurnValidation::checkPlacementAndValidate()
    const {
  const auto reason = objection();
  if (!reason) return placedWords();
  if (reason->empty())
    Log::Debug("NO VALID WORDS PLACED");
  else
    ModalMessage::Sorry(*reason);
  return {};
}

bool ClubTurnValidation::firstPlayOnBoard() const {
  // Without a club or a row of his own the player counts as not having played; the short circuit
  // then keeps a null club from being read.
  auto club = Game::Me->alliance();
  auto mine = club ? club->getRowSet("event_stats").get(Game::Me->id()) : nullptr;
  return !mine || mine->getInt("last_board") != club->getInt("current_board");
}

// Each letter from a certain length on multiplies the points, and so does the first play.
int ClubTurnValidation::points() const {
  if (!validPlayOnBoard()) return 0;
  const WordCollection words = placedWords();
  float points = float(words.points());
  // The longest valid word alone sets the number of length bonuses. With bonuses from length 5 at
  // a factor of 1.5, bare points of 20 and a word of 6 letters, the loop runs for 5 and 6: 20 *
  // 1.5 * 1.5 = 45.
  for (int length = SettingHelpers::settingInt(Setting::ClubLengthBonusFrom);
       length <= words.longest(); ++length)
    points *= SettingHelpers::settingFloat(Setting::ClubLengthBonusFactor);
  if (firstPlayOnBoard()) points *= SettingHelpers::settingFloat(Setting::ClubFirstPlayFactor);
  return int(std::lrint(points));
}

// --- Submitting ---

void ClubTurnValidation::syncBoard() {
  if (auto board = ClubBoardManager::Board()) board->sync();
}

void ClubTurnValidation::submit() {
  const auto words = checkPlacementAndValidate();
  if (!words) return;
  List texts, tiles;
  for (const ClubWord& word : words->valid) texts.push_back(word.text());
  // expandedTiles() repeats a tile where two valid words cross; the set lets each go out once.
  std::set<const ClubTile*> told;
  for (const ClubTile* tile : expandedTiles())
    if (told.insert(tile).second)
      tiles.push_back(Map{{"id", tile->id()},
                          {"col", tile->cell->col},
                          {"row", tile->cell->row},
                          {"letter", tile->letter},
                          {"state", tile->inHand ? "new" : "placed"}});

  beforeSubmitted();
  // Input goes off and replies are held before the request leaves, so that touches do not alter
  // the play in flight and the counters do not run ahead of the reward.
  Context::Get<ClubBoardManager>()->setInputActive(false);
  constexpr float longestReward = 10;  // the counters wait for the coins that fly to them
  _pause = ServerRequest::ProcessResponsesPause(longestReward);
  // The points sent are the bare word points; the length and first-play bonuses of points() are
  // left out.
  Server::ClubWordSubmit(words->primaryWord.text(), Json::Write(texts), Json::Write(tiles),
                         words->points(), int(ClubBoardManager::Board()->tilesBoard.size()),
                         later(this, [this](const auto& request) { afterSubmit(request); }));
}

void ClubTurnValidation::afterSubmit(const Held<ServerRequest>& request) {
  // Set before onSubmitted, whose listeners may read it through accepted().
  _accepted = request->code() == 1;
  if (_accepted) {
    celebrate(request, lockPlacedTiles());
    tellMembers(request->parsed());
  } else {
    Context::Get<ClubBoardManager>()->setInputActive(true);
    // The pause must end before whyRefused() looks, since that reads rows which the reply may
    // change only from here on.
    _pause();
    ModalMessage::Sorry(whyRefused());
  }
  syncBoard();
  onSubmitted();
}

// The player's other device, or another member, was faster, as the new rows tell.
std::string ClubTurnValidation::whyRefused() {
  if (!Game::Me->alliance()) return localized("You are no longer a member of this club.");
  const auto board = ClubBoardManager::Board();
  if (board && int(board->tilesHand.size()) > ClubBoardSlots::HandTotal())
    return localized("You no longer have all of these tiles.");
  return localized("The club board has changed in the meantime. Please try again.");
}

// Answers their centre on the grid.
Vector ClubTurnValidation::lockPlacedTiles() {
  const Tiles placed = getPlacedTiles();
  // Each position is divided by the count as it is added, so cells at x 2 and 4 give 1 + 2 = 3,
  // and an empty list never divides by zero.
  Vector centre;
  for (ClubTile* tile : placed) {
    tile->submit();
    centre += tile->cell->sharedCell->node().position() / float(placed.size());
  }
  return centre;
}

void ClubTurnValidation::celebrate(const Held<ServerRequest>& request, Vector centre) {
  const Map& reply = request->parsed();
  auto payout = OstrandML::Make(reply["payout"]);
  AnalyticsWrapper::ItemsAcquired(AnalyticsWrapper::AcquisitionType::Soft, "club_word_reward",
                                  payout);
  AnalyticsWrapper::Custom("played_club_word", {{"length", Utf8::Length(reply["word"].text())},
                                                {"points", reply["points"]}});

  // A late answer has changed the rows already.
  Context::Get<ClubBoardManager>()->pausePostBoardAnims(true);
  Ref<ClubSlidingPanel> strip = Scene::First<ClubSlidingPanel>();
  if (strip) {
    strip->setPause(true);
    strip->updateClubRank(reply["rank"]["rank"].toInt().value_or(0));
  }
  // The reward starts only when the slide calls back. This method may have returned by then, so
  // the callback keeps its own copies of request, payout and strip.
  ClubBoardManager::Board()->motor->slideToPosition(
      centre, later(this, [=, this] {
        const Vector start =
            CanvasManager::WorldToCanvasSpace(CanvasManager::Layer::TopMost, {0, 3, 0});
        SharedClubSubmitReward::Make(*request, start, payout, _pause, [strip] {
          if (strip) strip->setPause(false);
        });
      }));
}

// At once all whom this device knows, and who has joined since when the reply has named him.
void ClubTurnValidation::tellMembers(const Map& reply) {
  auto club = Game::Me->alliance();
  if (!club) return;
  const Map word{{"word", reply["word"]}, {"points", textForm(reply["points"])}};
  // told starts with the player himself and grows with each call, so no member is told twice.
  auto tell = [club, word, told = std::set<std::string>{Game::Me->id()}]() mutable {
    std::vector<std::string> others;
    for (OstrandRow& member : club->getRowSet("members")) {
      const std::string id = member.getString("userid");
      if (told.insert(id).second) others.push_back(id);
    }
    if (!others.empty()) SocketManager::P2PSendMessage(others, "CU", word);
  };
  // This call must come before the hand-over: AfterProcessing then gets a lambda whose told holds
  // everybody already reached, and sends only to newcomers.
  tell();
  ServerRequest::AfterProcessing(tell);
}
