#include "server/transport/IServerRequest.h"

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Log.h"
#include "base/Random.h"
#include "core/root/Game.h"
#include "engine/scene/App.h"
#include "engine/system/Device.h"
#include "server/transport/RequestMaker.h"
#include "server/transport/ServerRequest.h"

void IServerRequest::post(const std::string& url, const Map& form, const Files& files) {
  if (!Device::Online) return socketError();
  if (_id.empty()) _id = Digest::Md5(Random::Secure(16));
  _postedAt = Clock::App().real;
  auto self = shared_from_this();
  RequestMaker::Request(
      url, form, files, _id, [self](const std::string& answer) { self->done(answer); },
      [self] { self->socketError(); });
}

double IServerRequest::took() const { return Clock::App().real - _postedAt; }

void IServerRequest::socketError() {
  Log::Warning("SOCKLET ERROR!");
  auto retry = [self = shared_from_this()] { self->run(); };  // also when nobody else holds it
  if (_runCount <= 1)
    nextFrame(retry);
  else if (_runCount <= 3)
    Game::DelayedCallback(retry, _runCount == 2 ? 1 : 4);
  else
    ServerRequest::OnSocketError(retry);
}
