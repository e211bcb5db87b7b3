/*
 * Signs players in at the server and applies what its replies say. Sign-in goes through exchange
 * to afterAuth, which takes over a session only when it is complete. Apply works in three passes:
 * it marks the rows of the listed row sets, runs the instructions, and deletes rows whose mark is
 * still set. Steps run one by one through attempt, so one that fails is logged and the next still
 * runs.
 */
#include "data/authorities/OstrandAuthorityServer.h"

#include "base/Digest.h"
#include "base/Json.h"
#include "base/Log.h"
#include "core/root/AfterMatch.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityDevice.h"
#include "data/tables/TypeSelect.h"
#include "server/start/Config.h"
#include "server/transport/ServerRequest.h"

namespace Tarnwell::Ostrand {

OstrandAuthorityServer& OstrandAuthorityServer::Singleton() {
  return static_cast<OstrandAuthorityServer&>(
      Ostrand::GetAuthority(Ostrand::AuthorityType::Server));
}

// Null until a sign-in has succeeded.
Held<User> OstrandAuthorityServer::me() { return _userId.empty() ? nullptr : get<User>(_userId); }

static void applyInstruction(const Map& instruction) {
  auto& server = OstrandAuthorityServer::Singleton();
  // The instruction's name is under the key "0", its arguments under named keys beside it. Since
  // get needs the definition of a type, an ObjDef has to come before the first update of that
  // type.
  std::string_view name = instruction["0"].text();
  if (name == "update")
    server.update(instruction["meta"].map(), instruction["data"].map());
  else if (name == "delete")
    server.delete_(instruction["meta"].map());
  else if (name == "TypeSet")
    TypeSelect::Register(
        std::make_shared<TypeTable>(std::string(instruction["table"].text()), instruction["data"]));
  else if (name == "TypeAppend")
    TypeSelect::Append(std::string(instruction["table"].text()), instruction["data"]);
  else if (name == "ObjDef") {
    server.addDef(instruction["object"].text(), instruction["rowSets"].map());
    // The columns are kept by object type, next to the row sets defined above.
    server.columns.set(instruction["object"].text(), instruction["columns"]);
  } else if (name == "DeviceObjDef")
    OstrandAuthorityDevice::Singleton().addDef(instruction["object"].text(),
                                               instruction["rowSets"].map());
  else
    Log::Error("Instruction unknown " + std::string(name));
}

// Runs one step of a reply; what is wrong in it must not keep the others from taking effect.
template <class Step>
static void attempt(Step step) {
  try {
    step();
  } catch (const std::exception& error) {
    Log::Error("Error parsing server response: " + std::string(error.what()));
  }
}

static void exchange(const Map& credentials, std::function<void(const Map& reply)> answered) {
  ServerRequest::Options options;
  options.endpoint = Config::AuthEndpoint();
  options.process = false;
  // The queue may wait for the new session.
  options.sendBehaviour = ServerRequest::SendBehaviour::Immediate;
  options.batchability = ServerRequest::Batchability::DoNotBatch;
  ServerRequest::Send(
      "", [answered](const auto& request) { answered(request->parsed()); },
      {{"payload", Digest::Base64(Json::Write(credentials))}}, std::move(options));
}

void OstrandAuthorityServer::authenticate(const Map& credentials,
                                          std::function<void(const Map&)> callback) {
  exchange(credentials, [callback = std::move(callback)](const Map& reply) {
    // A match ends with the player who has begun it.
    afterMatch([reply, callback] { Singleton().afterAuth(reply, callback); });
  });
}

void OstrandAuthorityServer::renew(const Map& credentials,
                                   std::function<void(const Map&)> callback) {
  exchange(credentials, [callback = std::move(callback)](const Map& reply) {
    // A renewal must not change the player. With "12" playing, a reply for "15" is replaced by an
    // empty map, which afterAuth treats as a failed sign-in; the same happens when there is no
    // player yet.
    const bool isHis = Game::Me && textForm(reply["userId"]) == Game::Me->id();
    Singleton().afterAuth(isHis ? reply : Map(), callback);
  });
}

void OstrandAuthorityServer::afterAuth(const Value& reply,
                                       const std::function<void(const Map&)>& callback) {
  std::string userId = textForm(reply["userId"]), token = textForm(reply["auth"]);
  Map session = reply.map();
  // Both are needed. With an id but no token, the session so far stays as it is, and both keys are
  // taken out of the copy, so the callback sees the failure by the missing "userId".
  if (userId.empty() || token.empty()) {
    session.remove("userId");
    session.remove("auth");
  } else {
    _userId = userId;
    auth = token;
  }
  callback(session);
}

// Nothing but its key is in it: somebody made it to hear of its first values. He would not hear of
// another row.
static bool isAwaited(const OstrandRow& row) {
  const OstrandRowSet& rows = row.rowSet();
  const size_t keys = row.authority().getKeys(rows.ostrandObject().type(), rows.name()).size();
  // With one key column, a row that holds one cell and has a listener is awaited; once it has a
  // second cell it is an ordinary row.
  return row.onUpdate.any() && row.nativeData().size() == keys;
}

void OstrandAuthorityServer::Apply(const Map& reply) {
  // Shares ownership of the rows, so they outlive an instruction that deletes them, and the last
  // pass can delete without walking a row set that changes under it.
  std::vector<Held<OstrandRow>> marked;
  for (const Value& listed : reply["rowSets"].list())
    attempt([&] {
      // An entry is a list of object type, id and row-set name, in this order.
      if (listed.size() < 3) return;
      auto object = Singleton().get(listed.at(1), textForm(listed.at(0)));
      std::string rowSet = textForm(listed.at(2));
      // A row set that the object does not have is skipped, as there is nothing in it to mark.
      if (!object->has(rowSet)) return;
      for (OstrandRow& row : object->getRowSet(rowSet)) {
        // Must be set before the instructions run, as they may clear it or add rows; rows added by
        // them are not in the list and so are not deleted below.
        row.purgeTarget = true;
        marked.push_back(row.shared_from_this());
      }
    });
  for (const Value& instruction : reply["ins"].list())
    attempt([&] { applyInstruction(instruction.map()); });
  for (const auto& row : marked)
    attempt([&] {
      // An instruction may have deleted the row or put another under its key. Comparing the
      // objects, not just the keys, keeps such a newcomer from being deleted in its place.
      const bool isThere = row->rowSet().get(row->rowKey()) == row;
      if (row->purgeTarget && isThere && !isAwaited(*row)) row->rowSet().delete_(*row);
    });
}

}  // namespace Tarnwell::Ostrand
