/*
 * Runs the screen that lists players who were active lately, and the chicklet for each of them.
 * start() fills in the own player and the leagues, then has look() ask the server again and again;
 * show() sifts the answer and refills the tray if other players are in it. A tap on a chicklet
 * sends a wave, writes the outcome into the chicklet's data source and, if the wave was sent, lets
 * a hand fly across.
 */
#include "main_screen/OnlinePlayers.h"

#include "core/assets/ImageHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/binding/TieInDispatcher.h"
#include "data/tables/TypeSelect.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"
#include "presentation/flights/PolishingAtoB.h"
#include "presentation/flights/PolishingAtoBtoC.h"
#include "presentation/motion/PolishingPopObject.h"
#include "presentation/scenery/SharedMainBackground.h"
#include "server/commands/ServerBase.h"
#include "server/socket/SocketManager.h"
#include "server/transport/ServerTime.h"

// The strings are looked up at run time, so renaming one gives no compile error in a template that
// still uses the old name.
void OnlinePlayers::describe(Class<OnlinePlayers>& c) {
  c.field("_me", &OnlinePlayers::_me).field("_leagues", &OnlinePlayers::_leagues).field("_tray", &OnlinePlayers::_tray);
  c.operation("leave", &OnlinePlayers::leave);
}

void OnlinePlayers::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
  SharedMainBackground::Make()->toRegular();
  Game::Me->getRowSet("users").OnFrameAfterChange.listen(this, [this] { showMe(); });
  // The listener above reports only later changes, so the first display has to be asked for here.
  showMe();
  auto leagues = TypeSelect::Select("elo_tiers");
  _leagues->fillWith(*leagues);
  // Chicklets count from 0 and tiers from 1: tier 3 is centred as chicklet 2. This relies on the
  // rows coming in the order of their ids, and on the tray having been filled just before.
  _leagues->scrollToChicklet(Game::Me->eloTier()->id() - 1, MonoTray::PlacementType::Center);
  _tray->setFilling(true);
  look();
  every(5, [this] { look(); });
}

void OnlinePlayers::showMe() {
  _me->dispatch(
      std::make_shared<TieInDataSource>(Map{{"name", Game::Me->name()},
                                            {"image", ImageHelpers::imageURL(Game::Me.get().get())},
                                            {"level", "Level " + std::to_string(Game::Me->getInt("vip_level"))}}));
}

void OnlinePlayers::look() {
  ServerBase::UserSearch("", 50, later(this, [this](const auto& request) {
                           // The filling sign set in start() ends with the first answer, even a
                           // failed one. With a code other than 1 the tray keeps what it showed.
                           _tray->setFilling(false);
                           if (request->code() == 1) show(*request);
                         }));
}

void OnlinePlayers::show(const ServerRequest& found) {
  constexpr int64_t awake = 120;  // seconds after the last request
  std::vector<std::string> ids;
  List players;
  for (const Value& result : found.parsed()["results"].list()) {
    const std::string id = result["userid"].toText().value_or("");
    auto player = OstrandAuthorityServer::Singleton().get<User>(id);
    // Leaves out whoever cannot be found as a User. A last request 120 seconds ago still counts as
    // awake, 121 no longer does.
    if (!player || ServerTime::Now() - player->getInt("last_request") > awake) continue;
    ids.push_back(id);
    players.push_back(Map{{"id", id},
                          {"name", player->name()},
                          {"image", ImageHelpers::imageURL(player.get())},
                          {"note", player->getInt("current_round") > 0 ? "In a match" : "Here now"},
                          {"canWave", true}});
  }
  // Stores the new ids and compares them with the old in one step. With the same players in the
  // same order the tray is left alone, so that a refresh does not wipe a note such as "You waved".
  // Only ids are compared: a changed name or round does not refill the tray by itself.
  if (std::exchange(_shown, ids) == ids) return;
  _tray->clear();
  _tray->fillWith(players);
}

void OnlinePlayers::leave() { Game::reloadScene("contextWelcome"); }

void ChickletOnlinePlayer::describe(Class<ChickletOnlinePlayer>& c) {
  c.field("_stamp", &ChickletOnlinePlayer::_stamp).field("_wave", &ChickletOnlinePlayer::_wave);
  c.operation("tapWave", &ChickletOnlinePlayer::tapWave);
}

// The data source is fetched once and captured, so the answer is written to the player who was
// waved at, whatever the chicklet shows by then. canWave is false while the answer is awaited and
// comes back whether or not the wave was sent. Each change of the data needs a redispatch to be
// shown.
void ChickletOnlinePlayer::tapWave() {
  auto player = lastDataSource();
  player->set("canWave", false);
  node().need<TieInDispatcher>().redispatch();
  SocketManager::P2PSendMessage(player->getString("id"), "HI", {}, true,
                                later(this, [this, player](const auto& answer) {
                                  player->set("note", answer.sent() == 1 ? "You waved" : "Just left");
                                  player->set("canWave", true);
                                  node().need<TieInDispatcher>().redispatch();
                                  if (answer.sent() == 1) flyHand();
                                }));
}

// Follows the leader as long as that is there, and then has time to fade.
static void addTrail(const std::string& path, Node& leader) {
  // The same path is used to destroy and to obtain, so a second wave cuts short a trail of the
  // first that is still fading.
  PolishingAtoBtoC::Destroy(path);  // that of the wave before
  auto player = PolishingAtoBtoC::Obtain(path, path);
  player->appendLockTo(leader, [player] {
    // The trail may be gone by now, or have no Particles, hence both checks. Stopping the sparks
    // ends new ones, and the 0.8 delay leaves those in the air time to vanish before the disposal.
    Ref<Node> trail = player->target();
    if (auto* sparks = trail ? trail->get<Particles>() : nullptr) sparks->stop();
    player->appendDelay(0.8f);
    player->appendDispose();
  });
}

// The hand goes over to whom it greets, who is pleased.
void ChickletOnlinePlayer::flyHand() {
  // Prepared here but played only in the callback of the flight, so that the stamp pops when the
  // hand arrives and not when it sets out.
  auto friendly = PolishingPopObject::Make();
  friendly->setTargetObj(_stamp).setAmount(2).setDuration(0.25f).setDelayBetweenSteps(0.05f);
  PolishingAtoB::Make()
      ->setArtSourceSprite("icons/emote/wave")
      .setFrom(_wave)
      .setTo(_stamp)
      .setAnimation(PolishingAtoB::Animation::ArcUp)
      .setDuration(0.6f)
      .setInstanceCallback([](Node& hand, Sequence) {
        for (const char* trail : {"shared/sharedCanvasTrail", "shared/sharedParticleTrail"}) addTrail(trail, hand);
      })
      .setCallback([friendly] { friendly->play(); })
      .play();
}
