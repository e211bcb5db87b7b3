#include "match/players/LocalMultiplayerSettings.h"

#include "base/Json.h"
#include "core/root/Game.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "server/commands/ServerBase.h"

std::string LocalMultiplayerSettings::serialize() const {
  return Json::Write(List{_p1->id(), _p1Controlled, _p2->id(), _p2Controlled});
}

std::optional<LocalMultiplayerSettings> LocalMultiplayerSettings::Deserialize(
    std::string_view text) {
  Value list = Json::ReadOrNone(text);
  auto isPlayer = [&](size_t at) {
    return (list.at(at).isText() || list.at(at).isNumber()) &&
           list.at(at + 1).kind() == Value::Kind::Bool;
  };
  if (list.list().size() != 4 || !isPlayer(0) || !isPlayer(2)) return {};
  auto user = [&](size_t at) {
    return OstrandAuthorityServer::Singleton().get<User>(*list.at(at).toText());
  };
  return LocalMultiplayerSettings(user(0), *list.at(1).toBool(), user(2), *list.at(3).toBool());
}

void LocalMultiplayerSettings::loadPlayerData(Action callback) const {
  std::vector<std::string> others;
  for (const Held<User>& user : {_p1, _p2})
    if (user != Game::Me.get()) others.push_back(user->id());
  loadPlayerCards(others, std::move(callback));
}

void loadPlayerCards(const std::vector<std::string>& userIds, Action callback) {
  auto finish = [pending = std::make_shared<size_t>(userIds.size() + 1), callback](auto&&...) {
    if (--*pending == 0) callback();
  };
  for (const std::string& id : userIds) ServerBase::GetPlayerCard(id, 0, finish, true);
  finish();
}
