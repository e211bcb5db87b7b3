#pragma once
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/Value.h"
#include "core/machines/StateMachine.h"
#include "engine/scene/Timer.h"
#include "services/rooms/RoomValue.h"

class GameBoard;
class GameBoardCell;
class Node;
class Player;
class Spell;
class Tile;

// What a spell does. apply() runs on the caster's device alone and makes every choice, but changes
// nothing: it sends calls through the room, and both devices run those on their own copy of the
// effect, in the same order. So a call must draw nothing that changes the match.
class SpellImpact : public StateMachine {
 public:
  // An effect class under the name by which the design table knows it. One letter stands for each
  // parameter that it needs: n for a number, t for a text.
  struct Kind {
    std::string_view name, parameters;
    std::unique_ptr<SpellImpact> (*make)();
  };
  template <class Effect>
  static Kind KindOf(std::string_view name, std::string_view parameters = "") {
    return {name, parameters,
            []() -> std::unique_ptr<SpellImpact> { return std::make_unique<Effect>(); }};
  }
  // Each file of effects has one, and that makes them known.
  struct Kinds {
    Kinds(std::initializer_list<Kind> kinds);
  };

  // None, with a log line, for a faulty design row.
  static std::unique_ptr<SpellImpact> Make(Spell& spell);
  // The content of a room event: method, caster, spell, arguments. One that does not fit is logged
  // and changes nothing.
  static void Receive(const RoomValue& content, int senderId, bool syncing);

  void apply(Action callback);  // the callback ends the cast
  virtual bool isCastable() const { return true; }
  // On the caster's device, before the room has told anybody.
  bool consumed() const { return _consumed; }
  bool isPaid() const { return _isPaid; }
  bool hasActed() const { return _acted; }  // a call has come that changes the match
  void noteAct() { _acted = true; }         // also when its effect is no call
  void done();

  // While the effect asks the player, he may take his time. Whenever it does not, it has to end
  // soon, or the log tells it: until then nobody could cast another card.
  void awaitAnswer() { _overdue.cancel(); }
  void expectEnd();

 protected:
  using Ints = RoomValue::Ints;
  using Arguments = RoomValue::List;

  SpellImpact();
  virtual void begin() = 0;  // the effect's part of apply(); sooner or later it calls done()

  // Lets calls of that name reach the method; its parameters are the kinds of the arguments. A card
  // acts once, whatever the other device sends: a call counts once, or as often as the effect's
  // first parameter says. One that only shows something may run on the caster's device before the
  // room has given it its place.
  enum class Times { Once, AsParameter, OnceForShow };
  template <class Effect, class... Args>
  void answer(std::string name, void (Effect::*method)(Args...), Times times = Times::Once);
  // Runs here when it comes back from the room.
  void rpc(std::string_view method, Arguments arguments = {});
  void rpcInstant(std::string_view method, Arguments arguments = {});  // runs here at once
  void consume();                       // spends the card: every effect does that before done()
  void refuse(const std::string& why);  // ends the cast with a message; the card goes back unspent
  // The running call is replayed after a rejoin: no animation, no sound.
  bool syncing() const { return _syncing; }
  // What a call shows and plays, unless syncing. The match changes at once, but who did not cast
  // sees the card first.
  Timer show(Action moment);
  void sound(const std::string& name);
  // For what nobody waits to see: tiles and cards that are dealt.
  void soundAtOnce(const std::string& name);
  // A tile or a card, for so many more turns of its owner.
  void lock(auto& one, int turns) {
    const bool wasFree = !one.isLocked();
    one.lockForTurns(turns);
    if (wasFree && one.visual) showLock(one.visual->lockArt());
  }

  Spell& spell() const { return *_spell; }
  Player& caster() const;
  Player& opponent() const;
  GameBoard& board() const;
  const List& parameters() const { return _parameters; }
  template <class T = int>
  T getParameter(size_t index) const;

  // What a call names. Each of these drops the call when it does not hold,
  // so a method asks all of them first.
  static void require(bool holds, std::string_view what);
  static void requireDistinct(std::vector<Tile*> tiles);
  static Player& playerAt(int playerId);
  static Tile& tileAt(const Player& owner, int tileId);
  static Tile& handTileAt(const Player& owner, int tileId);
  GameBoardCell& cellAt(int cellId) const;

 private:
  void receiveRPC(const std::string& method, const Arguments& arguments, bool syncing);
  void send(std::string_view method, const Arguments& arguments, bool sendToSelf);
  void doConsume();
  void end();
  void showLock(Node* art);
  std::string title() const;  // for the log
  [[noreturn]] void lacksParameter(size_t index) const;

  Spell* _spell = nullptr;
  List _parameters;
  Action _callback;
  struct Call {
    std::function<void(const Arguments&)> run;
    Times times;
    int heard = 0;  // so often
  };
  std::map<std::string, Call> _calls;
  Timer _overdue;
  Subscription _turnOver;
  bool _syncing = false, _consumed = false, _isPaid = false, _acted = false;
  double _cardSeen = 0;  // when the opponent's card has shown its face here
};

template <class Effect, class... Args>
void SpellImpact::answer(std::string name, void (Effect::*method)(Args...), Times times) {
  auto run = [this, method](const Arguments& given) {
    require(given.size() == sizeof...(Args), "number of arguments");
    [&]<size_t... i>(std::index_sequence<i...>) {
      require((given[i].template as<std::decay_t<Args>>() && ...), "kind of an argument");
      (static_cast<Effect*>(this)->*method)(*given[i].template as<std::decay_t<Args>>()...);
    }
    (std::index_sequence_for<Args...>());
  };
  if (_calls.contains(name)) throw std::logic_error("Two methods answer the call " + name);
  _calls[std::move(name)] = {run, times};
}

template <class T>
T SpellImpact::getParameter(size_t index) const {
  if (index >= _parameters.size()) lacksParameter(index);
  const Value& parameter = _parameters[index];
  std::optional<T> given;
  if constexpr (std::is_same_v<T, std::string>)
    given = parameter.toText();
  else if constexpr (std::is_same_v<T, float>)
    given = parameter.toFloat();
  else
    given = parameter.toInt();
  if (!given) lacksParameter(index);
  return *given;
}
