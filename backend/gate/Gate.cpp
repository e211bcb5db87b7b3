/*
 * Turns a form into a reply in JSON. A command passes the checks of signature, id and ban, and is
 * answered from the kept replies if it was carried out before. Otherwise it runs, alone or as one
 * of a batch, and its answer is gathered in a Reply. One transaction spans the request and each
 * command has its own inside it, so a refused command loses its changes while the rest of the
 * batch keeps theirs. Returning before keep() gives up what was written.
 */
#include "backend/gate/Gate.h"

#include <algorithm>
#include <stdexcept>

#include "backend/Commands.h"
#include "backend/people/Presence.h"
#include "base/Digest.h"
#include "base/Json.h"
#include "base/Log.h"

namespace backend {
// What the commands of one request have to say together: the entries of lists, as JSON.
struct Reply {
  // Each part is the inside of a JSON list, without the brackets, so that parts can be joined by a
  // comma. An empty part must add none.
  std::string answers, instructions, replaced;
  // One command that changed something is enough to have the whole reply kept.
  bool isDeed = false;

  int64_t size() const { return int64_t(answers.size() + instructions.size() + replaced.size()); }
  void add(const Reply& other) {
    for (auto part : {&Reply::answers, &Reply::instructions, &Reply::replaced}) {
      if (!(this->*part).empty() && !(other.*part).empty()) this->*part += ',';
      this->*part += other.*part;
    }
    isDeed |= other.isDeed;
  }
};

namespace {
constexpr size_t LargestBatch = 50, MostEvents = 500, LongestId = 64;

// Takes off the brackets. An empty list becomes an empty text, which Reply::add relies on.
std::string entries(const List& list) {
  const std::string text = Json::Write(list);
  return text.substr(1, text.size() - 2);
}

std::string refusal(int code) { return Json::Write(Map{{"time", World::Now()}, {"code", code}}); }

// Everybody waits while it is read, and a form has room for a million numbers. No app tells so
// many.
Value toldBy(std::string_view json) {
  constexpr int64_t mostValues = 20000;
  // Counting commas is far cheaper than parsing, so it comes first. Those inside texts count too.
  if (std::ranges::count(json, ',') >= mostValues) return {};
  return Json::ReadOrNone(json);
}

Value decoded(const Value& payload) {
  return toldBy(Digest::FromBase64(payload.text()).value_or(""));
}

// A name that can stand in the log.
std::string plain(std::string_view name) {
  std::string letters;
  std::ranges::copy_if(name.substr(0, 50), std::back_inserter(letters),
                       [](unsigned char c) { return std::isalnum(c); });
  return letters;
}
}  // namespace

int64_t Gate::sender(const Form& form) { return _accounts.user(form.fields["auth"].text()); }

std::string Gate::signIn(const Form& form) {
  if (_world.keys.signature(form.fields) != form.fields["sig"].text())
    return refusal(WrongSignature);
  // signIn gives an empty reply for two reasons. This flag tells them apart, so it has to be
  // looked at before reply.empty().
  bool tooMany = false;
  auto mayMakePlayer = [&] {
    constexpr int atOnce = 100;  // several school classes behind one router
    constexpr double pause = 20;
    tooMany = !form.address.empty() && !_world.patience.allows("new player " + form.address, atOnce,
                                                               pause, double(World::Now()));
    return !tooMany;
  };
  Transaction transaction(_world.database);
  Map reply = _accounts.signIn(decoded(form.fields["payload"]).map(), mayMakePlayer);
  if (tooMany) return refusal(TooManyPlayers);
  if (reply.empty()) return refusal(NotSignedIn);
  // The player is known only after signing in. Returning here, before keep(), also drops the
  // session that was just opened.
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
  const int64_t user = sender(form);
  // Comes before the kept replies, so that somebody banned does not get those either.
  if (auto notice = _world.bans.notice(user)) return *notice;
  // A request that is sent again must not be carried out twice: it gets its old reply with a new
  // time. Nothing is kept for user 0 or without a request id, so those run each time.
  if (Map given = _world.replies.find(user, form.id); !given.empty()) {
    given.set("time", World::Now());
    return Json::Write(given);
  }

  Transaction transaction(_world.database);
  if (user) Presence::Seen(_world, user);
  keepEvents(user, fields);
  Reply reply;
  const bool isBatch = fields["c"].text() == "Batch";
  if (isBatch) {
    const Value batch = toldBy(fields["batches"].text());
    if (batch.size() > LargestBatch) return refusal(BadField);
    carryOutAll(user, batch.list(), form.address, reply);
  } else {
    carryOut(user, form, reply);
  }
  // The text is put together from finished JSON. A single answer loses its braces, so that its
  // members stand beside the time: {"code":-3} becomes {"time":17,"code":-3}. That works because
  // carryOut adds exactly one answer, which has at least a code.
  std::string text = "{\"time\":" + std::to_string(World::Now());
  text += isBatch ? ",\"batches\":[" + reply.answers + "]"
                  : "," + reply.answers.substr(1, reply.answers.size() - 2);
  if (!reply.replaced.empty()) text += ",\"rowSets\":[" + reply.replaced + "]";
  if (!reply.instructions.empty()) text += ",\"ins\":[" + reply.instructions + "]";
  text += "}";
  // Written in the same transaction as the changes, so neither can be there without the other.
  if (reply.isDeed) _world.replies.keep(user, form.id, text);
  transaction.keep();
  return text;
}

// As many as nobody has to wait for. The client sends the others again.
void Gate::carryOutAll(int64_t user, const List& members, const std::string& address,
                       Reply& reply) {
  constexpr int64_t enough = 500000;  // some 8 ms
  const Database& database = _world.database;
  const int64_t before = database.effort();
  int64_t read = 0;
  for (const Value& member : members) {
    // Bytes read and written count double: an effort of 300000 and 100001 bytes make 500002, which
    // is too much. The first member always gets through, as all is still 0. After the limit
    // nothing more runs, so the sum cannot fall and the members keep their order. Each still gets
    // an answer in its place.
    const bool isTooMuch = database.effort() - before + 2 * (read + reply.size()) > enough;
    for (const auto& [name, value] : member.map()) read += std::ssize(value.text());
    if (!user || isTooMuch)
      reply.add({.answers = Json::Write(Map{{"code", user ? Later : NotSignedIn}})});
    else
      carryOut(user, {.fields = member.map(), .file = "", .address = address}, reply);
  }
}

// Adds the command's answer. A refused one changes nothing.
void Gate::carryOut(int64_t user, const Form& form, Reply& reply) {
  std::string name = plain(form.fields["c"].text());
  auto log = [&](int code, std::string_view why = "") {
    Log::Debug(name + " of " + std::to_string(user) + ": " + std::to_string(code) +
               std::string(why));
  };
  auto answer = [&](int code, std::string_view why = "") {
    log(code, why);
    reply.add({.answers = Json::Write(Map{{"code", code}})});
  };
  const Command* command = Commands::Find(name);
  if (!command) return answer(NoSuchCommand, ", unknown");
  if (!user && command->kind != Command::Open) return answer(NotSignedIn);
  Call call(_world, user, form);
  if (auto field = takeFields(*command, call); !field.empty())
    return answer(BadField, ", field " + std::string(field));

  // Compared below, so that a command which wrote nothing is not taken for a deed.
  const int64_t changesBefore = _world.database.changes();
  const int code = attempt(*command, call);
  // After a refusal the reply holds only what recallTruth gathered. If that fails too, the bare
  // code is sent.
  if (code != Done && !recallTruth(call)) return answer(code);
  call.reply.set("code", code);
  Reply own{Json::Write(call.reply), entries(call.instructions), entries(call.rows.replaced())};
  // The command's own instructions come first, then those that follow from its rows.
  own.add({.instructions = entries(call.rows.instructions())});
  own.isDeed = command->kind != Command::Look && _world.database.changes() != changesBefore;
  log(code);
  reply.add(own);
}

int Gate::attempt(const Command& command, Call& call) {
  try {
    Transaction transaction(_world.database);
    const int code = command.work(call);
    // Refusals are negative. Any other code but Done is a mistake in the command; it is thrown to
    // the handler below, which logs it and answers Failed.
    if (code >= 0 && code != Done)
      throw std::logic_error("Its code is " + std::to_string(code) +
                             ": neither Done nor a refusal");
    if (code != Done) return code;
    // The rows are saved before keep(), so an error while saving undoes the whole command.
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
  // What the command had prepared would tell of changes that no longer hold.
  call.reply = {};
  call.instructions = {};
  try {
    // The club is read through new Rows, because those of the call may still hold what the refused
    // command changed.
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
  // Each field is a list in JSON, packed as Base64. A plain text is logged as "stat", anything
  // else under its own type. Of more than 500 events the first 500 are logged.
  for (auto name : {"_bd", "_stats"}) {
    Value events = decoded(fields[name]);
    if (events.size() > MostEvents) events.editList().resize(MostEvents);
    for (const Value& event : events.list()) {
      const bool isPlain = event.isText();
      _world.log(user, isPlain ? "stat" : event["_type"].text(),
                 isPlain ? event.text() : event["data"].text());
    }
  }
}
}  // namespace backend
