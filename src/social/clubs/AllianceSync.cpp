#include "social/clubs/AllianceSync.h"

#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/socket/SocketManager.h"
#include "server/transport/ServerTime.h"
#include "social/chat/SharedChatClient.h"
#include "social/clubs/ModalAllianceInfo.h"

void AllianceSync::describe(Class<AllianceSync>&) {}

// Being shown out of the club's chat is all that a player notices of a kick, and nothing during a
// match or without a line. So the server is asked at each arrival and with each new line, too.
void AllianceSync::create() {
  SocketManager::OnChatRoomDeparted->listen(this, [](const Held<SocketManager::ChatRoom>& room) {
    if (room->type->id() == SharedChatClient::ClubRoom) ServerBase::AllianceSync{};
  });
  SocketManager::OnConnectionStateChanged->listen(
      this, [](SocketManager::ConnectionStateType state) {
        if (state == SocketManager::ConnectionStateType::Connected) ServerBase::AllianceSync{};
      });
  Game::Me->getRowSet("users").OnFrameAfterChange.listen(this, [] {
    if (!Game::Me->alliance()) MonoModal::CloseModalsOfType<ModalAllianceInfo>();
  });
  ServerBase::AllianceSync(later(this, [this](const auto&) {
    if (Game::Me->alliance()) maintain();
  }));
}

Held<Alliance> AllianceSync::myAlliance() const {
  return OstrandAuthorityServer::Singleton().get<Alliance>(Game::Me->getInt("alliance"));
}

// One question after the other, each with the rows that the last answer brought. Built from the
// end.
void AllianceSync::maintain(Action callback) {
  Action next = callback ? std::move(callback) : [] {};
  for (auto step :
       {&AllianceSync::timedAutoPromote, &AllianceSync::autoPromote, &AllianceSync::autoDemote})
    next = later(this, [this, step, next] { (this->*step)(next); });
  autoKick(next);
}

template <class Command>
static void askIf(bool due, const Action& next) {
  if (!due) return next();
  Command{[next](const auto&) { next(); }};
}

// Patience is in seconds. Endless patience is 0 before a kick, and -1 before a step down.
void AllianceSync::autoKick(Action next) {
  std::vector<std::string> idle;
  for (OstrandRow& member : myAlliance()->getRowSet("members")) {
    auto rank = TypeSelect::Select("alliance_ranks", member["rank"]);
    const int patience = rank ? rank->getInt("idle_kick") : 0;
    if (patience > 0 && member.getLong("last_active") + patience < ServerTime::Now())
      idle.push_back(member.getString("userid"));
  }
  if (idle.empty()) return next();
  ServerBase::AllianceKickAuto(idle, [next](const auto&) { next(); });
}

void AllianceSync::autoDemote(Action next) {
  askIf<ServerBase::AllianceIdleDemote>(shouldAutoDemote(), next);
}
void AllianceSync::autoPromote(Action next) {
  askIf<ServerBase::AllianceFillMinRanks>(shouldAutoPromote(), next);
}
void AllianceSync::timedAutoPromote(Action next) {
  askIf<ServerBase::AllianceTimedAutoPromote>(shouldTimedPromote(), next);
}

// Members of an unknown rank are passed over.
bool AllianceSync::anyMember(bool (*test)(const OstrandRow& member, const TypeRow& rank)) const {
  for (OstrandRow& member : myAlliance()->getRowSet("members")) {
    auto rank = TypeSelect::Select("alliance_ranks", member["rank"]);
    if (rank && test(member, *rank)) return true;
  }
  return false;
}

bool AllianceSync::shouldAutoDemote() const {
  return anyMember([](const OstrandRow& member, const TypeRow& rank) {
    const int patience = rank.getInt("idle_demote");
    return patience >= 0 && ServerTime::Now() - member.getLong("last_active") > patience;
  });
}

bool AllianceSync::shouldAutoPromote() const {
  for (TypeRow& rank : TypeSelect::Select("alliance_ranks")) {
    const bool anyBelow =
        myAlliance()->getRowSet("members").where("rank", "<", rank.id())->count() > 0;
    if (anyBelow && myAlliance()->holdersOf(rank.id()) < rank.getInt("min_count")) return true;
  }
  return false;
}

bool AllianceSync::shouldTimedPromote() const {
  return anyMember([](const OstrandRow& member, const TypeRow& rank) {
    const int wait = rank.getInt("auto_promote");
    const bool isDue = wait > 0 && member.getLong("rank_time") + wait < ServerTime::Now();
    return isDue && rank.table()->row(rank.id() + 1);
  });
}
