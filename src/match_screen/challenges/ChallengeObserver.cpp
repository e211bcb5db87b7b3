#include "match_screen/challenges/ChallengeObserver.h"

#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "match/flow/MatchState.h"
#include "match_screen/challenges/ModalP2PChallenge.h"
#include "tutorial/engine/Tutorial.h"

void ChallengeObserver::describe(Class<ChallengeObserver>&) {}

void ChallengeObserver::start() {
  SocketManager::OnP2PMessage->listen(this, [](const SocketManager::P2PMessage& message) {
    if (message.cmd != "P2P") return;
    const auto match = Context::Get<MatchState>();
    // Results may stay open for hours while he plays on another device, which asks him.
    if (match && match->over()) return;
    if (match || Tutorial::Playing("mainTutorial"))  // he would never answer
      SocketManager::P2PSendMessage(message.fromId, "P2PDecline");
    else if (textForm(message.msg["v"]) == ModalP2PChallenge::Version)
      ModalP2PChallenge::MakeIncoming(message);
    else
      SocketManager::P2PSendMessage(message.fromId, "P2PVDecline");
  });
}
