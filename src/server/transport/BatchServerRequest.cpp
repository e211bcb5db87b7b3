#include "server/transport/BatchServerRequest.h"

#include "base/Json.h"
#include "server/start/Config.h"

void BatchServerRequest::add(const Held<ServerRequest>& request) {
  if (_runCount) throw std::runtime_error("Already ran the Batch, cannot add more");
  _batch.push_back(request);
}

void BatchServerRequest::run() {
  if (++_runCount == 1) ServerRequest::SetActiveRequests(ServerRequest::_ActiveRequests + 1);
  if (_data.empty()) {
    List members;
    for (const auto& request : _batch) {
      request->_data.set("c", request->_method);
      members.push_back(request->_data);
    }
    _batch.front()->writeEnvelope(_data, "Batch");
    _data.set("batches", Json::Write(members));
    _data.set("sig", ServerRequest::MakeSig(_data));
  }
  post(Config::ApiEndpoint(), _data);
}

void BatchServerRequest::done(const std::string& answer) {
  Value reply = ServerRequest::Read(answer);
  // They travel with one session, so the server refuses it to all of them or to none.
  auto repeat = [this, self = shared_from_this()] {
    _data = {};
    run();
  };
  if (_batch.front()->signInAgain(reply["batches"].at(0)["code"].toInt().value_or(0), repeat))
    return;
  if (!ServerRequest::TakeEffect(*this, reply.map(), true)) return;
  constexpr int later = -106;  // the server does only so much for one form
  const auto rest = std::make_shared<BatchServerRequest>();
  for (size_t i = 0; i < _batch.size(); ++i) {
    const Map answer = reply["batches"].at(i).map();
    if (i && answer["code"] == later) {
      rest->add(_batch[i]);
      continue;
    }
    _batch[i]->setParsed(answer);
    _batch[i]->callBack();
  }
  if (rest->_batch.empty())
    ServerRequest::EndQueued();
  else
    rest->run();
  ServerRequest::SetActiveRequests(ServerRequest::_ActiveRequests - 1);
}
