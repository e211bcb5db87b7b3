/*
 * Measures the client's share of a server command, from the call to the callback after its reply
 * has been applied. No network is involved: the carrier only remembers the function that takes the
 * reply, and the benchmark calls it with the same prepared text in each round.
 */
#include <benchmark/benchmark.h>

#include "base/Json.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "engine/net/Web.h"
#include "server/commands/Server.h"
#include "server/transport/RequestMaker.h"

namespace {
// Our own time for a command: its form, the signature, and a reply that writes five rows.
void Command(benchmark::State& state) {
  auto& server = OstrandAuthorityServer::Singleton();
  server.addDef("user", Map{{"users", List()}, {"currencies", List{"type"}}});
  List instructions;
  for (int type = 1; type <= 5; ++type)
    instructions.push_back(
        Map{{"0", "update"},
            {"meta",
             Map{{"object", "user"}, {"object_id", 100}, {"row_set", "currencies"}, {"key", type}}},
            {"data", Map{{"type", type}, {"amount", 250}, {"last", 1700000000}}}});
  const WebReply reply{true, 200, "",
                       Json::Write(Map{{"code", 1}, {"time", 1700000000}, {"ins", instructions}})};
  RequestMaker::Done answer;
  // Keeps the callback and sends nothing, so Server::SpellBuy must have reached the carrier by the
  // time answer(reply) runs.
  RequestMaker::Carrier = [&](const std::string&, const Map&, const auto&, const auto&,
                              RequestMaker::Done done) { answer = done; };
  int answers = 0;
  for (auto _ : state) {
    // The reply's code is 1, so the sum of the codes equals the number of commands answered.
    Server::SpellBuy(7, [&](const auto& request) { answers += request->code(); });
    answer(reply);
  }
  if (answers != int(state.iterations())) state.SkipWithError("Commands got lost");
  // The carrier refers to the local variable `answer`, so it must not outlive this function.
  RequestMaker::Carrier = nullptr;
}
BENCHMARK(Command)->Unit(benchmark::kMicrosecond);
}  // namespace
