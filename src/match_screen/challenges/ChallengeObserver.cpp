/*
 * Decides what becomes of each incoming challenge: hold it, decline it or open the dialog. Held
 * ones are shared by all observers, so the observer of the next context takes up what the last one
 * left. A new challenge, a farewell or an answer elsewhere removes the sender's older one, which
 * leaves one at most per sender.
 */
#include "match_screen/challenges/ChallengeObserver.h"

#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "match/flow/MatchState.h"
#include "match_screen/challenges/ModalP2PChallenge.h"
#include "tutorial/engine/Tutorial.h"

void ChallengeObserver::describe(Class<ChallengeObserver>&) {}

void ChallengeObserver::start() {
  SocketManager::OnP2PMessage->listen(this, [this](const Message& message) {
    const bool isChallenge = message.cmd == "P2P";
    if (isChallenge || message.cmd == PrivateRoom::Farewell ||
        message.cmd == ModalP2PChallenge::Answered)
      std::erase_if(*_Unanswered,
                    [&](const Message& former) { return former.fromId == message.fromId; });
    if (isChallenge) answer(message);
  });
  after(1, [this] {
    // The list is emptied first, because answer() may put a challenge back while the loop runs.
    for (const Message& challenge : std::exchange(*_Unanswered, {})) answer(challenge);
  });
}

void ChallengeObserver::answer(const Message& challenge) const {
  constexpr double longestWait = 600;  // a sleeping device does not hear who has given up
  const auto match = Context::Get<MatchState>();
  // Comes first, so after a match even an old challenge is held; its age counts when it is taken
  // up again.
  if (matchHasEnded || (match && match->over()))
    _Unanswered->push_back(challenge);
  else if (match || Tutorial::Playing("mainTutorial") || challenge.age() > longestWait)
    SocketManager::P2PSendMessage(challenge.fromId, "P2PDecline");
  else if (textForm(challenge.msg["v"]) == ModalP2PChallenge::Version)
    ModalP2PChallenge::MakeIncoming(challenge);
  else
    SocketManager::P2PSendMessage(challenge.fromId, "P2PVDecline");
}
