#include "server/transport/ServerRequest.h"

#include "base/Json.h"
#include "base/Log.h"
#include "base/Nearest.h"
#include "core/helpers/TextHelpers.h"
#include "core/root/AfterMatch.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "engine/scene/App.h"
#include "engine/system/Device.h"
#include "server/commands/ServerBase.h"
#include "server/reports/BigData.h"
#include "server/reports/StatsLog.h"
#include "server/sign_in/PublishingSession.h"
#include "server/start/Config.h"
#include "server/transport/BatchServerRequest.h"
#include "server/transport/ServerTime.h"

// --- Sending ---

Held<ServerRequest> ServerRequest::Send(std::string method, Callback callback, Map fields,
                                        Options options) {
  Held<ServerRequest> request = std::make_shared<ServerRequest>();
  request->_method = std::move(method);
  request->_callback = std::move(callback);
  request->_data = std::move(fields);
  request->_options = std::move(options);
  request->_session = OstrandAuthorityServer::Singleton().auth;
  if (Game::Me) request->_player = Game::Me->id();
  request->_givenInMatch = inMatch();
  if (request->_options.batchability == Batchability::AutoDetect)
    request->_options.batchability =
        request->mayTravelWithOthers() ? Batchability::Batchable : Batchability::DoNotBatch;

  if (!request->isQueued()) {
    request->run();
  } else {
    Queue->push_back(request);
    if (Config::BatchServerRequests)
      nextFrame(RunNext);
    else
      RunNext();
  }
  return request;
}

bool ServerRequest::mayTravelWithOthers() const {
  return isQueued() && _options.endpoint.empty() && _options.process &&
         _options.sendOstrandEvents && !_method.empty() && !_session.empty();
}

bool ServerRequest::mayJoin(const ServerRequest& earlier) const {
  return isBatchable() && earlier.isBatchable() && _session == earlier._session;
}

void ServerRequest::RunNext() {
  if (Busy || Queue->empty()) return;
  constexpr size_t mostTogether = 50;  // the server takes no more
  std::vector<Held<ServerRequest>> next;
  do {
    next.push_back(Queue->front());
    Queue->pop_front();
  } while (next.size() < mostTogether && !Queue->empty() && Queue->front()->mayJoin(*next.back()));
  Busy = true;
  if (next.size() == 1) return next.front()->run();
  auto batch = std::make_shared<BatchServerRequest>();
  for (const auto& request : next) batch->add(request);
  batch->run();
}

void ServerRequest::EndQueued() {
  Busy = false;
  RunNext();
}

void ServerRequest::SetActiveRequests(int count) {
  _ActiveRequests = count;
  OnActiveRequestCountChanged(count);
}

void ServerRequest::run() {
  if (++_runCount == 1) SetActiveRequests(_ActiveRequests + 1);
  writeEnvelope(_data, _method);
  if (_options.batchability == Batchability::Batchable) addRecords();
  _data.set("sig", MakeSig(_data));
  _rawUrl = _options.endpoint.empty() ? Config::ApiEndpoint() : _options.endpoint;
  post(_rawUrl, _data, _options.files);
}

// What the first attempts took along goes again with the later ones, or it would be lost with them.
void ServerRequest::addRecords() {
  auto add = [this](const char* field, List& kept, List fresh) {
    kept.insert(kept.end(), fresh.begin(), fresh.end());
    if (!kept.empty()) _data.set(field, TextHelpers::Base64Encode(Json::Write(kept)));
  };
  add("_bd", _records, BigData::PopEvents());
  add("_stats", _stats, StatsLog::PopEvents());
}

void ServerRequest::writeEnvelope(Map& fields, const std::string& method) const {
  fields.set("c", method);
  fields.set("auth", _session.empty() ? OstrandAuthorityServer::Singleton().auth : _session);
  fields.set("v", std::to_string(Config::Version) + "." + std::to_string(Config::SubVersion));
  fields.set("b", std::to_string(Config::Build));
  fields.set("_t", std::to_string(ServerTime::Now()));
}

// "_" before digits before letters, whose case counts only between names that are otherwise the
// same.
static bool isSignedBefore(std::string_view a, std::string_view b) {
  auto folded = [](std::string_view name) {
    std::string text(name);
    for (char& c : text) c = c == '_' ? ' ' : char(std::tolower(static_cast<unsigned char>(c)));
    return text;
  };
  std::string first = folded(a), second = folded(b);
  return first == second ? a > b : first < second;
}

std::string ServerRequest::MakeSig(const Map& fields) {
  std::vector<std::string_view> names;
  for (auto [name, value] : fields)
    if (name != "sig") names.push_back(name);
  std::sort(names.begin(), names.end(), isSignedBefore);
  std::string text;
  for (std::string_view name : names) text.append(name).append(fields[name].text());
  std::string digest = TextHelpers::MD5(text + Config::SignSuffix.get());
  return TextHelpers::MD5(Config::SignPrefix.get() + digest).substr(0, 8);
}

// --- The reply ---

namespace {
constexpr int badField = -103, unknownCommand = -104, commandFailed = -105;

// Row events are on or off for as long as this lives.
class EventSwitch {
 public:
  explicit EventSwitch(bool on) : _before(std::exchange(OstrandAuthority::SEND_EVENTS.get(), on)) {}
  ~EventSwitch() { OstrandAuthority::SEND_EVENTS = _before; }

 private:
  bool _before;
};
}  // namespace

Value ServerRequest::Read(const std::string& answer) {
  auto reply = Json::Read(answer);
  if (reply && reply->isMap()) return *reply;
  if (Device::InEditor())
    Log::Error("Error parsing server response: no JSON object");
  else
    Log::Warning("Error parsing server response");
  return {};
}

void ServerRequest::done(const std::string& answer) {
  EventSwitch events(_options.sendOstrandEvents);
  _raw = answer;
  Value reply = Read(answer);
  if (reply.isNone()) reportUnreadable();
  _parsed = reply.map();
  if (signInAgain(code(), [this] { run(); })) return;
  if (!TakeEffect(*this, _parsed, _options.process)) return;
  callBack();
  // The next one counts before this one stops to: the player waits for both.
  if (isQueued()) EndQueued();
  SetActiveRequests(_ActiveRequests - 1);
}

// Not for a failing report, which would only cause the next one. What signs the player in is
// nobody's business.
void ServerRequest::reportUnreadable() const {
  if (!Device::InEditor() || _method == ServerBase::ErrorLog::Method) return;
  Map details{{"command", _method}, {"data", _rawUrl}};
  if (_options.endpoint.empty()) details.set("response", _raw);
  ServerBase::ErrorLog("Error parsing server response", -1, details);
}

bool ServerRequest::signInAgain(int code, std::function<void()> repeat) {
  constexpr int notSignedIn = -101;
  const bool isHis = Game::Me && !_session.empty() && Game::Me->id() == _player;
  const bool isSignIn = _method.empty();
  if (code != notSignedIn || !isHis || isSignIn) return false;
  const std::string& current = OstrandAuthorityServer::Singleton().auth;
  if (_session != current) {  // an earlier command has renewed it
    _session = current;
    repeat();
    return true;
  }
  if (std::exchange(_signedInAgain, true)) return false;
  Log::Debug("Signing in again");
  PublishingEngine::Renew([self = shared_from_this(), this,
                           repeat = std::move(repeat)](const PublishingSession& session) {
    if (session.userId() == _player) _session = session.auth();
    repeat();
  });
  return true;
}

bool ServerRequest::TakeEffect(IServerRequest& request, const Map& reply, bool mayProcess) {
  bool isOld = reply.has("old_version"), isBanned = reply.has("user_banned");
  if (isOld || isBanned) SetActiveRequests(_ActiveRequests - 1);
  if (isOld) {
    OnOldVersion();
    return false;
  }
  if (isBanned) {
    _Banned = true;
    request.startOver();
    _RefusedByBan->push_back(request.shared_from_this());
    OnUserBanned(std::string(reply["ban_reason"].text()),
                 reply["user_banned"].toLong().value_or(-1));
    return false;
  }
  if (_Banned) EndBan();
  if (auto time = reply["time"].toLong(); time > 0) ServerTime::set(*time, request.took());
  if (mayProcess) AfterProcessing([reply] { OstrandAuthorityServer::Apply(reply); });
  return true;
}

void ServerRequest::AskWhetherStillBanned() {
  if (_RefusedByBan->empty()) return;  // it is on its way already
  const auto first = _RefusedByBan->front();
  _RefusedByBan->pop_front();
  first->run();
}

void ServerRequest::EndBan() {
  _Banned = false;
  for (const auto& request : std::exchange(*_RefusedByBan, {})) request->run();
  OnBanEnded();
}

const Value& ServerRequest::field(std::string_view name) const {
  if (code() == 1 && !_parsed.has(name)) {
    Log::Warning("The reply to " + _method + " has no \"" + std::string(name) +
                 "\"; nearest: " + nearestTo(name, _parsed));
  }
  return _parsed[name];
}

void ServerRequest::callBack() {
  if (code() == badField || code() == unknownCommand)  // a mistake of ours, which no screen tells
    Log::Warning("The server does not know " + _method +
                 " or one of its fields; its log.txt says which");
  if (code() == commandFailed)
    Log::Warning("The server failed at " + _method + "; its log.txt says why");
  if (!_callback) return;
  try {
    _callback(std::static_pointer_cast<ServerRequest>(shared_from_this()));
  } catch (const std::exception& error) {
    Log::Exception("EXCEPTION: " + std::string(error.what()));
  }
}

// --- Holding changes back ---

std::function<void()> ServerRequest::ProcessResponsesPause(float autoRelease) {
  ++_ProcessResponsesPause.get();
  auto release = [released = std::make_shared<bool>(false)] {
    if (std::exchange(*released, true)) return;
    --_ProcessResponsesPause.get();
    ProcessResponsesResume();
  };
  if (autoRelease > 0) Game::DelayedCallback(release, autoRelease);
  return release;
}

void ServerRequest::AfterProcessing(std::function<void()> action) {
  if (ProcessResponsesPaused())
    _ProcessReponsesQueue->push_back(std::move(action));
  else
    action();
}

void ServerRequest::ProcessResponsesResume() {
  while (!ProcessResponsesPaused() && !_ProcessReponsesQueue->empty()) {
    auto heldBack = std::move(_ProcessReponsesQueue->front());
    _ProcessReponsesQueue->pop_front();
    heldBack();
  }
}
