/*
 * Takes the place of the app's request carrier, so that no form leaves the process. Each form is
 * recorded first and then answered from a table of functions keyed by command; a command without
 * an entry gets a plain success. A batch is split into its members, which are recorded and
 * answered singly and then joined into one reply. The carrier keeps a pointer to this object,
 * which must therefore live as long as requests are made.
 */
#include "support/FakeServer.h"

#include "backend/store/Samples.h"
#include "base/Json.h"
#include "engine/net/Web.h"
#include "engine/scene/App.h"

// The members of a batch arrive as JSON text in one field.
static List members(const Map& batch) { return Json::ReadOrNone(batch["batches"].text()).list(); }

// A start signs in player 100, with all row sets that the real server knows.
FakeServer::FakeServer() {
  answer("", Map{{"userId", 100}, {"auth", "token"}});
  answer("TypesGetCachable", [](const Map&) {
    List instructions;
    const Value objects = backend::Samples::Read("objects.json"),
                columns = backend::Samples::Read("rows.json");
    for (auto [type, rowSets] : objects.map())
      instructions.push_back(
          Map{{"0", "ObjDef"}, {"object", type}, {"rowSets", rowSets}, {"columns", columns[type]}});
    return Map{{"code", 1}, {"hashes", Map()}, {"ins", instructions}};
  });
  RequestMaker::Carrier = [this](const std::string& url, const Map& fields,
                                 const RequestMaker::Files& files, const std::string&,
                                 RequestMaker::Done done) {
    forms.push_back({std::string(fields["c"].text()), fields, url, files});
    const Form& form = forms.back();
    if (form.command == "Batch")
      for (const Value& member : members(fields))
        _commands.emplace_back(member["c"].text(), member.map());
    else
      _commands.emplace_back(form.command, fields);
    // The form is already recorded, so sent() and commands() know it too. A silent server uses up
    // none of the failures.
    if (silent) return;
    WebReply reply{true, 200, "", ""};
    if (failures > 0) {
      reply = {false, 0, "No connection", ""};
      --failures;
    } else {
      reply.bytes = this->reply(form);
    }
    // The reply is worked out now and only delivered in the next frame: a later answer() does not
    // change it, and done never runs inside the request itself.
    nextFrame([done, reply] { done(reply); });
  };
}

// What changes rows goes to the top of a batch's reply, where alone it counts.
std::string FakeServer::reply(const Form& form) const {
  if (form.command != "Batch") {
    Value answer = reply(form.command, form.fields);
    return answer.isText() ? std::string(answer.text()) : Json::Write(answer);
  }
  List answers, instructions, rowSets;
  for (const Value& member : members(form.fields)) {
    Value answer = reply(std::string(member["c"].text()), member.map());
    // These are copied, not moved: the member's own answer keeps them as well.
    for (const Value& each : answer["ins"].list()) instructions.push_back(each);
    for (const Value& each : answer["rowSets"].list()) rowSets.push_back(each);
    answers.push_back(answer);
  }
  return Json::Write(Map{{"ins", instructions}, {"rowSets", rowSets}, {"batches", answers}});
}

Value FakeServer::reply(const std::string& command, const Map& fields) const {
  auto known = _answers.find(command);
  return known == _answers.end() ? Value(Map{{"code", 1}}) : known->second(fields);
}

std::vector<std::string> FakeServer::commands() const {
  std::vector<std::string> names;
  for (const auto& [name, fields] : _commands) names.push_back(name);
  return names;
}

// The reference points into a vector that grows with each request, so use it before more are sent.
const Map& FakeServer::sent(const std::string& command) const {
  for (auto sent = _commands.rbegin(); sent != _commands.rend(); ++sent)
    if (sent->first == command) return sent->second;
  throw std::runtime_error("The command " + command + " was not sent");
}
