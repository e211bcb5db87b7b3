/*
 * Runs the effect of a spell and carries its calls between the devices. Make() picks the effect
 * class by the name in the design row, and apply() starts it on the caster's side. Its calls go
 * through send() to the room, arrive in Receive(), and reach the registered method through
 * receiveRPC(), which counts them and sets _syncing for the length of the call. consume() spends
 * the card, and done() or refuse() ends the cast by way of end().
 */
#include "spells/casting/SpellImpact.h"

#include <algorithm>
#include <span>
#include <stdexcept>

#include "base/Clock.h"
#include "base/Log.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/Context.h"
#include "data/tables/TypeRow.h"
#include "engine/names/ClassInfo.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Tile.h"
#include "match/events/SocketQueue.h"
#include "match/players/LocalPlayerManager.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/Server.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/Spell.h"

namespace {
// Thrown by require(). Receive() catches it, so a call that does not fit ends in a warning.
struct BadCall : std::runtime_error {
  using runtime_error::runtime_error;
};

// Filled before main() runs, by the table at the end of each file of effects.
std::vector<SpellImpact::Kind>& knownKinds() {
  // A local static is built on first use, so tables in other files can register in whatever order
  // they are initialised.
  static std::vector<SpellImpact::Kind> kinds;
  return kinds;
}

bool suffice(const List& parameters, std::string_view needed) {
  // Must come first, because first() below may not reach past the end. Surplus parameters are
  // ignored: "n" accepts a number followed by a text, while "nt" refuses a lone number.
  if (parameters.size() < needed.size()) return false;
  return std::ranges::equal(
      needed, std::span(parameters).first(needed.size()), [](char kind, const Value& given) {
        return kind == 't' ? given.isText() : given.isNumber() && given.toInt();
      });
}
}  // namespace

SpellImpact::Kinds::Kinds(std::initializer_list<Kind> kinds) {
  for (const Kind& kind : kinds) {
    // Make() takes the first match, so a second effect of the same name could never be chosen.
    if (std::ranges::find(knownKinds(), kind.name, &Kind::name) != knownKinds().end())
      throw std::logic_error("Two effects are called " + std::string(kind.name));
    knownKinds().push_back(kind);
  }
}

// OnceForShow keeps this call out of _acted, so showing the card does not yet count as a change to
// the match.
SpellImpact::SpellImpact() { answer("doConsume", &SpellImpact::doConsume, Times::OnceForShow); }

std::unique_ptr<SpellImpact> SpellImpact::Make(Spell& spell) {
  std::string name = spell.type->getString("impact");
  List parameters = spell.type->getJsonList("impact_params").list();
  auto kind = std::ranges::find(knownKinds(), name, &Kind::name);
  const std::string row = "Spell " + std::to_string(spell.typeId) + ": ";
  if (kind == knownKinds().end()) {
    std::vector<std::string> known;
    for (const Kind& one : knownKinds()) known.emplace_back(one.name);
    Log::Error(row + "no effect " + name + "; nearest: " + Registry::nearest(name, known));
    return nullptr;
  }
  if (!suffice(parameters, kind->parameters)) {
    Log::Error(row + name + " needs the parameters \"" + std::string(kind->parameters) +
               "\" (n: a number, t: a text) and has " + spell.type->getString("impact_params"));
    return nullptr;
  }
  // Spell and parameters are set after construction, so an effect's constructor cannot use spell()
  // or getParameter(); begin() can.
  auto impact = kind->make();
  impact->_spell = &spell;
  impact->_parameters = std::move(parameters);
  return impact;
}

void SpellImpact::apply(Action callback) {
  _callback = std::move(callback);
  begin();
  // begin() may have ended the cast already, which leaves _callback empty. The watch starts only
  // for a cast that is still open and in no state.
  if (_callback && !state()) expectEnd();
}

void SpellImpact::done() {
  // The cast ends all the same, so a faulty effect does not block the caster's next card.
  if (!_consumed) Log::Error(title() + " is not spent: its effect never calls consume()");
  end();
}

void SpellImpact::end() {
  dispose();
  _overdue.cancel();
  // The member is emptied before the call, so a second end() does not call back again, and the
  // callback may itself start a new cast.
  if (Action callback = std::exchange(_callback, nullptr)) callback();
}

void SpellImpact::expectEnd() {
  constexpr float patience = 8;  // the search for the best move may take some seconds
  // Each call restarts the patience, so one timer at most is pending. When it runs out it only
  // writes to the log and leaves the cast open.
  _overdue.cancel();
  _overdue = Timer::After(this, patience, [this] {
    Log::Error(title() + " does not end: its effect never calls done()");
  });
}

std::string SpellImpact::title() const {
  return "Spell " + std::to_string(_spell->typeId) + " (" + _spell->type->getString("impact") + ")";
}

void SpellImpact::lacksParameter(size_t index) const {
  throw std::runtime_error(title() + " has no such parameter number " + std::to_string(index) +
                           "; the table of its file says which an effect needs");
}

void SpellImpact::refuse(const std::string& why) {
  ModalMessage::Sorry(why);
  if (_spell->visual) _spell->visual->moveToHome();
  // end() and not done(), since a refused card is rightly unspent and done() would log that as an
  // error.
  end();
}

void SpellImpact::consume() {
  // Set before the room answers, so mayCast() refuses the card in the meantime.
  _consumed = true;
  // _isPaid outlives a card's return to the slot, so a second cast does not report another
  // purchase to the server. The exchange stands first to set it for freebies too.
  if (!std::exchange(_isPaid, true) && !_spell->freebie && caster().isLocallyControlled())
    Server::SpellConsume{_spell->typeId};
  // Without a line the turn may end before the room has heard of the card, which then does nothing.
  // It goes back and can be cast in the next one.
  _turnOver = caster().onTurnEnded.add(this, [this] {
    // Ends itself, so it acts at the next turn end alone.
    _turnOver.end();
    // If neither doConsume nor a call that changes the match has run by now, the card becomes
    // castable again.
    _consumed = _spell->wasUsed();
    if (!_consumed)  // what it has shown here already it may show again
      for (auto& [name, call] : _calls) call.heard = 0;
    if (!_spell->casted && _spell->visual) _spell->visual->moveToHome();
  });
  rpc("doConsume");
}

// Every card makes this call, besides those of its effect: it shows the card and marks it as used.
void SpellImpact::doConsume() {
  // The counters may have been reset at the end of a turn, so they alone do not rule out a second
  // doConsume.
  require(!_spell->casted, "second cast");
  // Before the animation, because the card's resting side depends on casted.
  _spell->flagCasted();
  if (!caster().isLocal() && !_syncing) SoundPlayer::PlaySound("sfxOpponentSpellPlayed");
  if (!_spell->visual) return;
  if (_syncing)
    _spell->visual->turnToRest();
  else
    _spell->visual->wasCasted();
}

// The timer lets a call take back what an earlier one was still to show.
Timer SpellImpact::show(Action moment) {
  if (_syncing) return {};
  // If the first call came at 100.0, _cardSeen is 101.0: a call at 100.3 waits 0.7 seconds and one
  // at 101.2 shows at once. Everything held back thus falls due at the same moment. On the device
  // that plays the caster nothing waits.
  const auto wait = float(_cardSeen - Clock::App().now);
  if (!caster().isLocallyControlled() && wait > 0)
    return Timer::After(this, wait, std::move(moment));
  moment();
  return {};
}

void SpellImpact::sound(const std::string& name) {
  show([name] { SoundPlayer::PlaySound(name); });
}

void SpellImpact::soundAtOnce(const std::string& name) {
  if (!_syncing) SoundPlayer::PlaySound(name);
}

void SpellImpact::showLock(Node* art) {
  if (!art || _syncing) return;
  // The lock already holds in the match; only its art waits for the moment when the effect may be
  // seen.
  art->hide();
  show(later(art, [art] { art->show(); }));
}

void SpellImpact::rpc(std::string_view method, Arguments arguments) {
  send(method, arguments, true);
}

// The others hear of it through the room; here it runs without the way there and back.
void SpellImpact::rpcInstant(std::string_view method, Arguments arguments) {
  // Sent without a copy to oneself, or the method would be reached a second time when the call
  // came back.
  send(method, arguments, false);
  receiveRPC(std::string(method), arguments, false);
}

void SpellImpact::send(std::string_view method, const Arguments& arguments, bool sendToSelf) {
  const auto call = _calls.find(std::string(method));
  if (call == _calls.end()) {
    std::vector<std::string> known;
    for (const auto& [name, other] : _calls) known.push_back(name);
    Log::Error(title() + " answers no call " + std::string(method) +
               "; nearest: " + Registry::nearest(method, known));
  } else if (_callback && call->second.times != Times::OnceForShow) {
    // A call that changes the match shows that the effect is no longer waiting for the player, so
    // it gets a fresh term to end.
    expectEnd();
  }
  // Receive() reads these three by position and takes what follows from index 3 as the arguments,
  // so both must change together.
  Arguments content{std::string(method), caster().playerId(), _spell->id()};
  content.insert(content.end(), arguments.begin(), arguments.end());
  Context::Get<SocketQueue>()->send(SocketQueue::EventCode::SpellRPC, std::move(content),
                                    sendToSelf);
}

void SpellImpact::Receive(const RoomValue& content, int senderId, bool syncing) try {
  auto* method = content[0].as<std::string>();
  // as() gives null for a value of another kind, which the check below turns into a dropped call.
  const int *casterId = content[1].as<int>(), *spellId = content[2].as<int>();
  auto* values = content.as<RoomValue::List>();
  require(values && method && casterId && spellId, "content");
  Player& caster = playerAt(*casterId);
  // When one device plays both sides, the sender's id cannot match both casters, so that check is
  // waived.
  bool oneDevice = caster.isLocal() && caster.opponent().isLocal();
  require(oneDevice || senderId == *casterId, "sender");
  // The cast turns a negative index into a huge one, so this one comparison refuses -1 as well as
  // an index past the end.
  require(size_t(*spellId) < caster.spells().size(), "spell");
  Spell& spell = *caster.spells()[size_t(*spellId)];
  // A used spell may have left its slot while later calls of its effect are still on their way.
  require(spell.slot || spell.wasUsed(), "spell, which was replaced");
  require(!spell.isLocked(), "spell, which is locked");
  if (SpellImpact* impact = spell.impact())
    impact->receiveRPC(*method, Arguments(values->begin() + 3, values->end()), syncing);
} catch (const BadCall& fault) {
  // The variables of the try block are out of scope here, so the name is read again. It is cut to
  // 100 characters to keep the log line short.
  const auto* method = content[0].as<std::string>();
  Log::Warning("The spell call " + (method ? method->substr(0, 100) : "") +
               " was dropped for its " + fault.what());
}

void SpellImpact::receiveRPC(const std::string& method, const Arguments& arguments, bool syncing) {
  auto call = _calls.find(method);
  if (call == _calls.end()) return Log::Warning("COULDN'T FIND METHOD " + method.substr(0, 100));
  // With AsParameter and a first parameter of 3, heard passes at 0, 1 and 2, and the fourth call
  // is dropped. The count rises before the method checks its arguments, so a call that it refuses
  // uses up a turn too.
  const Times times = call->second.times;
  // A card acts once, however often the other device says so.
  require(call->second.heard++ < (times == Times::AsParameter ? getParameter(0) : 1), "repetition");
  // Spell::wasUsed() reads this, so a card whose effect has begun is not handed back when the turn
  // ends.
  _acted |= times != Times::OnceForShow;
  _syncing = syncing;
  // Zero means that no call has come yet. Later calls keep the first time, so the wait does not
  // start over.
  if (!_cardSeen) _cardSeen = Clock::App().now + SharedSpell::SecondsToSeeIt;
  try {
    call->second.run(arguments);
  } catch (...) {
    // Left set, it would silence whatever the effect shows or plays outside a replay.
    _syncing = false;
    throw;
  }
  _syncing = false;
}

Player& SpellImpact::caster() const { return *_spell->player; }
Player& SpellImpact::opponent() const { return caster().opponent(); }
GameBoard& SpellImpact::board() const { return Context::Get<GameBoardManager>()->gameBoard(); }

void SpellImpact::require(bool holds, std::string_view what) {
  if (!holds) throw BadCall(std::string(what));
}

void SpellImpact::requireDistinct(std::vector<Tile*> tiles) {
  // Sorting brings equal pointers together: a, b, a becomes a, a, b, and the neighbours match. The
  // vector is a copy, so the caller's order stays as it was.
  std::ranges::sort(tiles);
  require(std::ranges::adjacent_find(tiles) == tiles.end(), "tile, which is named twice");
}

Player& SpellImpact::playerAt(int playerId) {
  Player* player = Context::Get<LocalPlayerManager>()->findPlayer(playerId);
  require(player, "player");
  return *player;
}

Tile& SpellImpact::tileAt(const Player& owner, int tileId) {
  // As for spells, the conversion to size_t makes a negative id fail the same test.
  require(size_t(tileId) < owner.tiles().size(), "tile");
  return *owner.tiles()[size_t(tileId)];
}

Tile& SpellImpact::handTileAt(const Player& owner, int tileId) {
  // tileAt() checks the range first, so inHand() is asked of a tile that exists.
  Tile& tile = tileAt(owner, tileId);
  require(tile.inHand(), "tile, which is not in hand");
  return tile;
}

GameBoardCell& SpellImpact::cellAt(int cellId) const {
  // The id comes from a call, so it is checked before the board looks up the cell.
  require(size_t(cellId) < board().cells().size(), "cell");
  return board().getCell(cellId);
}
