/*
 * Checks requests and carries out the sign-in and the commands in them. Both entries look at the
 * signature first, then at the pace and at bans; an empty string means that too much was sent,
 * which the server turns into a status of its own. command() runs one command, or each member of a
 * batch, through carryOut() and attempt(). An outer transaction holds the whole request and an
 * inner one each command, so a refused member loses its own changes while the others keep theirs.
 */
#include "backend/Gate.h"

#include <algorithm>
#include <stdexcept>

#include "backend/Commands.h"
#include "backend/Presence.h"
#include "base/Digest.h"
#include "base/Json.h"
#include "base/Log.h"

namespace backend {
// What the commands of one request have to say together.
struct Reply {
  List instructions, replaced;
  bool isDeed = false;
};

namespace {
constexpr size_t LargestBatch = 50, MostEvents = 500, LongestId = 64;
constexpr int MostPerSecond = 1000;

std::string refusal(int code) { return Json::Write(Map{{"time", World::Now()}, {"code", code}}); }

Map decodedMap(const Value& payload) {
  // Broken base64 or JSON ends up as an empty value, not as an error.
  auto text = Digest::FromBase64(payload.text());
  return Json::Read(text.value_or("")).value_or(Value()).map();
}

// A name that can stand in the log.
std::string plain(std::string_view name) {
  std::string letters;
  std::ranges::copy_if(name.substr(0, 50), std::back_inserter(letters),
                       [](unsigned char c) { return std::isalnum(c); });
  return letters;
}
}  // namespace

// Whoever has no session is known by his address, which he may share with a whole school.
bool Gate::mayAsk(const std::string& address) const {
  constexpr int atOnce = 1000;
  // After the first 1000, 0.02 seconds for each make 50 a second.
  constexpr double pause = 0.02;
  return address.empty() ||
         _world.patience.allows("stranger " + address, atOnce, pause, double(World::Now()));
}

std::string Gate::signIn(const Form& form) {
  if (_world.keys.signature(form.fields) != form.fields["sig"].text())
    return refusal(WrongSignature);
  if (!mayAsk(form.address)) return {};
  bool tooMany = false;
  auto mayMakePlayer = [&] {
    constexpr int atOnce = 100;  // several school classes behind one router
    constexpr double pause = 20;
    tooMany = !form.address.empty() && !_world.patience.allows("new player " + form.address, atOnce,
                                                               pause, double(World::Now()));
    return !tooMany;
  };
  Transaction transaction(_world.database);
  // signIn() may come back empty for other reasons too, so tooMany tells them apart. A return
  // before keep() leaves a new player or session unwritten.
  Map reply = _accounts.signIn(decodedMap(form.fields["payload"]), mayMakePlayer);
  if (tooMany) return {};
  if (reply.empty()) return refusal(NotSignedIn);
  if (auto notice = _world.bans.notice(*reply["userId"].toLong())) return *notice;
  transaction.keep();
  Log::Debug("Player " + *reply["userId"].toText() + " signed in");
  reply.set("time", World::Now());
  reply.set("code", Done);
  return Json::Write(reply);
}

std::string Gate::command(const Form& form) {
  const Map& fields = form.fields;
  if (_world.keys.signature(fields) != fields["sig"].text()) return refusal(WrongSignature);
  if (form.id.size() > LongestId) return refusal(BadField);
  int64_t user = _accounts.user(fields["auth"].text());
  // Players are counted by their number, so one of them cannot use up the share of others behind
  // the same address.
  if (user ? !_paces[user].allows(MostPerSecond, World::Now()) : !mayAsk(form.address)) return {};
  if (auto notice = _world.bans.notice(user)) return *notice;
  // The client has asked this before and missed the answer: it gets the kept one with a new time,
  // and nothing is carried out twice.
  if (Map given = _accounts.replyTo(user, form.id); !given.empty()) {
    given.set("time", World::Now());
    return Json::Write(given);
  }

  Transaction transaction(_world.database);
  if (user) Presence::Seen(_world, user);
  keepEvents(user, fields);
  Reply shared;
  Map reply{{"time", World::Now()}};
  if (fields["c"].text() == "Batch") {
    List members;
    auto batch = Json::Read(fields["batches"].text()).value_or(Value());
    if (batch.size() > LargestBatch) return refusal(BadField);
    for (const Value& member : batch.list()) {
      // Call keeps references into this form, so it has to live until carryOut() returns.
      const Form single{.fields = member.map(), .file = "", .address = form.address};
      members.push_back(user ? carryOut(user, single, shared) : Map{{"code", NotSignedIn}});
    }
    reply.set("batches", std::move(members));
  } else {
    for (auto [name, value] : carryOut(user, form, shared)) reply.set(name, value);
  }
  if (!shared.replaced.empty()) reply.set("rowSets", std::move(shared.replaced));
  if (!shared.instructions.empty()) reply.set("ins", std::move(shared.instructions));
  std::string text = Json::Write(reply);
  // The reply is written in the transaction of the changes it tells of, so neither is kept without
  // the other.
  if (shared.isDeed) _accounts.remember(user, form.id, text);
  transaction.keep();
  return text;
}

// The member's own answer. A refused command changes nothing.
Map Gate::carryOut(int64_t user, const Form& form, Reply& reply) {
  // The same reduced name is looked up, so a command whose name had other characters than letters
  // and digits would not be found.
  std::string name = plain(form.fields["c"].text());
  auto answer = [&](int code, std::string_view why = "") {
    Log::Debug(name + " of " + std::to_string(user) + ": " + std::to_string(code) +
               std::string(why));
    return Map{{"code", code}};
  };
  const Command* command = Commands::Find(name);
  if (!command) return answer(NoSuchCommand, ", unknown");
  if (!user && command->kind != Command::Open) return answer(NotSignedIn);
  Call call(_world, user, form);
  if (auto field = takeFields(*command, call); !field.empty())
    return answer(BadField, ", field " + std::string(field));

  const int64_t changesBefore = _world.database.changes();
  const int code = attempt(*command, call);
  // Only a deed that touched the database makes the reply worth keeping.
  reply.isDeed |= command->kind != Command::Look && _world.database.changes() != changesBefore;
  // A refusal goes on to the lines below when the true rows could be read, and so carries them to
  // the client.
  if (code != Done && !recallTruth(call)) return answer(code);
  for (auto& instruction : call.instructions) reply.instructions.push_back(instruction);
  for (auto& instruction : call.rows.instructions()) reply.instructions.push_back(instruction);
  for (auto& set : call.rows.replaced()) reply.replaced.push_back(set);
  // The code comes last, so a field of that name from the command cannot replace it.
  for (auto [field, value] : answer(code)) call.reply.set(field, value);
  return std::move(call.reply);
}

int Gate::attempt(const Command& command, Call& call) {
  try {
    Transaction transaction(_world.database);
    const int code = command.work(call);
    // The exception is caught below and becomes Failed, with nothing saved.
    if (code >= 0 && code != Done)
      throw std::logic_error("Its code is " + std::to_string(code) +
                             ": neither Done nor a refusal");
    if (code != Done) return code;
    call.rows.save();
    transaction.keep();
    return Done;
  } catch (const std::exception& e) {
    Log::Exception(std::string(command.name) + ": " + e.what());
    return Failed;
  }
}

// Another device of the player may have changed what this one still shows, or his club has. So a
// refusal tells what it hangs on, and nothing else.
bool Gate::recallTruth(Call& call) {
  call.reply = {};
  call.instructions = {};
  try {
    // A new Rows reads the club as it is stored; call.rows may still hold what the refused command
    // changed.
    if (const int64_t club = Rows(_world).row(player(call.user), "users").whole("alliance"))
      call.rows.follow({"alliance", club});
    call.rows.revert();
    return true;
  } catch (const std::exception& e) {
    Log::Exception(e.what());  // what made the command fail may be a row that cannot be read
    return false;
  }
}

// The client's own log rides on other commands.
void Gate::keepEvents(int64_t user, const Map& fields) {
  for (auto name : {"_bd", "_stats"}) {
    auto events =
        Json::Read(Digest::FromBase64(fields[name].text()).value_or("")).value_or(Value());
    // Events beyond the first 500 are dropped; the command itself goes on.
    if (events.size() > MostEvents) events.editList().resize(MostEvents);
    for (const Value& event : events.list()) {
      const bool isPlain = event.isText();
      _world.log(user, isPlain ? "stat" : event["_type"].text(),
                 isPlain ? event.text() : event["data"].text());
    }
  }
}
}  // namespace backend
