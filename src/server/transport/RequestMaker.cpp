#include "server/transport/RequestMaker.h"

#include "engine/net/Web.h"
#include "engine/scene/Timer.h"

namespace {
struct Attempt {
  Web::Request request;
  Timer patience;
};
}  // namespace

// An attempt that is no longer in here is over: whatever still comes of it is ignored.
static Global<std::vector<std::shared_ptr<Attempt>>> underWay;

static bool finish(const std::weak_ptr<Attempt>& attempt) {
  auto ended = attempt.lock();
  if (!ended || !std::erase(underWay.get(), ended)) return false;
  ended->patience.cancel();
  return true;
}

bool RequestMaker::UnderWay() { return !underWay->empty(); }

void RequestMaker::Request(const std::string& url, const Map& form, const Files& files,
                           const std::string& id, std::function<void(const std::string&)> answered,
                           std::function<void()> failed) {
  auto attempt = std::make_shared<Attempt>();
  underWay->push_back(attempt);
  std::weak_ptr<Attempt> weak = attempt;
  attempt->patience = Timer::After(nullptr, Patience, [weak, failed] {
    if (finish(weak)) failed();
  });
  auto done = [weak, answered, failed](const WebReply& reply) {
    if (!finish(weak)) return;
    if (reply.ok)
      answered(reply.text());
    else
      failed();
  };
  if (const auto& carrier = Carrier.get()) return carrier(url, form, files, id, done);
  Web::Fields fields;
  for (auto [name, value] : form) fields.emplace_back(name, value.text());
  attempt->request = Web::Post(url, fields, files, done, {{"X-Request-Id", id}});
}
