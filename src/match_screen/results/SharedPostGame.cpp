// From the result to the trophies. SharedPostGameTournament.cpp has the rest of the chain.
#include "match_screen/results/SharedPostGame.h"

#include "base/Log.h"
#include "base/Random.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/MLDisplay.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "main_screen/avatars/SharedAvatar.h"
#include "match/board/Loot.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match_screen/controls/SharedScoreboard.h"
#include "match_screen/results/MatchEnd.h"
#include "match_screen/results/SharedPointsDisplay.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/motion/Jolt.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/Server.h"
#include "server/reports/AnalyticsWrapper.h"

// In the order of GameResult.
static constexpr struct {
  // The result is used as the index here, so a new GameResult needs its row at the same position.
  // The name goes to the analytics, win to the server.
  const char *name, *sting;
  float win;
} outcomes[] = {{"Win", "stingWin", 1}, {"Loss", "stingLose", 0}, {"Tie", "stingDraw", 0.5f}};

// The projection turns each piece of loot into its type before comparing; without a match the
// count is 0.
static int lootOf(const Player& player, Loot::LootType type) {
  return int(
      std::ranges::count(player.loot(), type, [](const auto& loot) { return loot->lootType(); }));
}

void SharedPostGame::describe(Class<SharedPostGame>& c) {
  using T = SharedPostGame;
  c.field("_backdrop", &T::_backdrop)
      .field("_resultArea", &T::_resultArea)
      .field("_resultText", &T::_resultText);
  c.field("_winEffects", &T::_winEffects)
      .field("_payout", &T::_payout)
      .field("_currencyDisplay", &T::_currencyDisplay);
  c.field("_meArea", &T::_meArea)
      .field("_meBurst", &T::_meBurst)
      .field("_polishMePoints", &T::_polishMePoints);
  c.field("_themArea", &T::_themArea).field("_themBurst", &T::_themBurst);
  c.field("_polishThemPoints", &T::_polishThemPoints).field("_mePointsIcon", &T::_mePointsIcon);
  c.field("_mePopup", &T::_mePopup)
      .field("_mePopupIcon", &T::_mePopupIcon)
      .field("_popupText", &T::_popupText);
  c.field("_postGameAdArea", &T::_postGameAdArea).field("_adPointsSprite", &T::_adPointsSprite);
  c.field("_burst", &T::_burst).field("_buttonWatchAd", &T::_buttonWatchAd);
  c.operation("tapWatchAd", &T::tapWatchAd).operation("tapCancelAd", &T::tapCancelAd);
  c.operation("dismiss", &T::dismiss).field("resultIsTold", &T::_resultIsTold);
  c.operation("doLeaderboard", &T::doLeaderboard).global("ShowTournament", &T::ShowTournament);
}

// Only prepares the view: what is to grow stands at scale 0 and what is to slide in is hidden, so
// nothing shows before its turn. The animation begins with start.
Ref<SharedPostGame> SharedPostGame::Make(Action toLobby, Action toPlayAgain,
                                         MatchState::PostGameReason reason) {
  auto view = FactoryHelpers::create<SharedPostGame>("shared/sharedPostGame");
  view->_popupText->setText(localized(
      "Victory Bonus! X{0}", {SettingHelpers::settingString(Setting::VictoryBonusFactor)}));
  for (const auto& part : {view->_mePopup, view->_resultArea, view->_meBurst, view->_themBurst})
    part->setScale(0);
  view->_payout->node().setScale(0);
  view->_meArea->hide();
  view->_themArea->hide();
  view->_lobbyCallback = std::move(toLobby);
  view->_playAgainCallback = std::move(toPlayAgain);
  view->_reason = reason;
  return view;
}

// Makes a method of this class into an Action, so that a step of the chain can be handed on as the
// callback of the one before.
Action SharedPostGame::step(void (SharedPostGame::*which)()) {
  return later(this, [this, which] { (this->*which)(); });
}

float SharedPostGame::offScreen() const {
  // Half the view and one whole area lie between the middle and a place out of sight. A view of
  // 2000 with an area of 400 gives 1400; one of 1000 would give 900, so 1200 is taken.
  return std::max(1200.0f, node().width() / 2 + _meArea->width());
}

void SharedPostGame::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::Modal);
  Tween::Fade(_backdrop, 0, 0.5f).from();
  if (auto* scoreboard = Scene::First<SharedScoreboard>()) scoreboard->emotesToTop();
  // play reads both players, so it has to wait until the manager has them.
  Context::Get<LocalPlayerManager>()->whenReady(this, [this] { play(); });
}

// Settles the result, then starts two threads that meet in doNext: the banner's sequence and the
// report to the server. A bad challenge starts neither: its banner still grows, but only the reply
// to its own request leads on.
void SharedPostGame::play() {
  using Reason = MatchState::PostGameReason;
  const Player& me = Context::Get<LocalPlayerManager>()->lowerPlayer();
  _me.who = me.who();
  _them.who = me.opponent().who();
  // Has to be read before the match is reported: showMyTrophies later counts from this old number
  // to the new one.
  for (Side* side : {&_me, &_them}) side->trophies = side->who->getInt("trophies");
  _myPoints = me.points();
  _theirPoints = me.opponent().points();
  // A surrender or lost connection wins whatever the points, even at 10 to 50. With equal points
  // neither branch runs, and _result keeps the value it had.
  if (_reason == Reason::OpponentSurrendered || _reason == Reason::Disconnected ||
      _myPoints > _theirPoints)
    _result = GameResult::Win;
  else if (_myPoints < _theirPoints)
    _result = GameResult::Loss;
  showResult();

  Sequence s;
  s.append(Tween::Scale(_resultArea, 1, 0.5f).ease(Ease::OutBack)).wait(0.5f);
  constexpr float longestPause = 10;  // seconds; the rest of the game needs the replies, too
  // Taken before either request below goes out; releaseReplies ends it early.
  _pause = ServerRequest::ProcessResponsesPause(longestPause);
  if (MatchEnd::IsBadChallenge()) {
    Server::GameAfterBadChallenge(Context::Get<PlayState>()->room(),
                                  later(this, [this](const auto&) { afterBadChallenge(); }));
    return;
  }
  // Both ways take one second more, so the banner reaches doNext after 2 seconds with or without a
  // payout to show.
  if (_result == GameResult::Win)
    s.append(Tween::Scale(_payout->node(), 1, 0.5f).ease(Ease::OutBack)).wait(0.5f);
  else
    s.wait(1);
  s.then(step(&SharedPostGame::doNext));
  report();
}

void SharedPostGame::showResult() {
  SoundPlayer::PlaySound(outcomes[int(_result)].sting);
  if (_result == GameResult::Tie) _resultText->setText(localized("It's a draw!"));
  if (_result == GameResult::Loss)
    _resultText->setText(localized("{0} Wins!", {_them.who->name()}));
  if (_result == GameResult::Win) celebrate();
}

// _winEffects must not be empty, because front() has no check. The first effect shows at once.
void SharedPostGame::celebrate() {
  _resultText->setText(localized("You Win!"));
  _payout->show(SettingHelpers::settingOML(Setting::WinPayout));
  _winEffects.front()->show();
  for (size_t i = 1; i < _winEffects.size(); ++i) {
    // Each further firework draws its own delay, so they do not all go off together. The sound
    // runs 0.2 seconds ahead: for a delay of 1.5 it starts at 1.3.
    const auto delay = float(Random::App().real(1, 2));
    after(delay - 0.2f, [] { SoundPlayer::PlaySound("sfxFirework"); });
    after(delay, [firework = _winEffects[i]] { firework->show(); });
  }
}

// The second thread to doNext: counts the loot, tells the analytics, and sends the match to the
// server, whose reply goes on in afterReport.
void SharedPostGame::report() {
  const Player& me = Context::Get<LocalPlayerManager>()->lowerPlayer();
  const int clubTiles = lootOf(me, Loot::LootType::ClubTile),
            puzzlePieces = lootOf(me, Loot::LootType::PuzzlePiece);
  const bool isChallenge = Context::Get<PlayState>()->isChallenge();
  const auto& outcome = outcomes[int(_result)];
  AnalyticsWrapper::GameOver("match", {{"is_challenge", isChallenge},
                                       {"club_tiles", clubTiles},
                                       {"puzzle_pieces", puzzlePieces},
                                       {"result", outcome.name},
                                       {"points", _myPoints}});
  AnalyticsWrapper::ItemAcquired(AnalyticsWrapper::StoreType::Soft, "game", float(clubTiles), "4");
  AnalyticsWrapper::ItemAcquired(AnalyticsWrapper::StoreType::Soft, "game", float(puzzlePieces),
                                 "3");
  Log::Debug("My Points before GameAfter: " + std::to_string(_myPoints));
  // Points go out as mine, then theirs, and the win value is seen from this player's side. The
  // opponent's id is converted to a number; one that is not numeric is sent as 0.
  Server::GameAfter(_myPoints, _theirPoints, outcome.win, clubTiles, puzzlePieces,
                    Value(_them.who->id()).toInt().value_or(0), me.playedWords(), isChallenge,
                    Context::Get<PlayState>()->room(),
                    later(this, [this](const Held<ServerRequest>& reply) { afterReport(reply); }));
}

// Code 1 without "myDelta" is treated as a bad challenge, code 1 with it as a counted match, and
// any other code brings an apology. In the first case doNext gets no second call, so the banner's
// call alone does not move the chain.
void SharedPostGame::afterReport(const Held<ServerRequest>& reply) {
  _req = reply;
  // What was a challenge the server knows best, and it counts none that has hardly begun.
  if (reply->code() == 1 && !reply->parsed().has("myDelta")) return afterBadChallenge();
  // Must be set before doNext runs, which chooses its way by it.
  _counted = reply->code() == 1;
  if (_counted && _result == GameResult::Win)
    AnalyticsWrapper::ItemsAcquired(AnalyticsWrapper::StoreType::Soft, "game",
                                    SettingHelpers::settingOML(Setting::WinPayout));
  if (_counted) return doNext();
  auto message = ModalMessage::Sorry(localized("This result could not be counted."));
  // The chain waits until the player has closed the message.
  message->onModalClose.listen(this, [this] { doNext(); });
}

// Leaves out payout, trophies and tier: after two seconds the avatars come in, and then done gets
// the lobby callback.
void SharedPostGame::afterBadChallenge() {
  _payout->node().hide();
  after(2, [this] { onlyAvatars([this] { after(1, [this] { done(_lobbyCallback); }); }); });
}

// The counters shall not count before what they count has landed.
void SharedPostGame::releaseReplies() {
  if (_pause) _pause();
}

// Called twice, by the banner and by the server's reply: what comes later goes on.
void SharedPostGame::doNext() {
  // Starting from 2, the first call leaves 1 and returns; the second leaves 0 and goes on,
  // whichever of the two threads was the slower.
  if (--_thread > 0) return;
  if (!_counted)
    onlyAvatars(step(&SharedPostGame::doNextTier));
  else if (_result == GameResult::Win)
    doPayout();
  else
    doAvatars(step(&SharedPostGame::doTrophies));
}

// The payout flies only when the currency display has come in to -712. Once it has landed the
// replies are released, the avatars follow after 1.5 seconds, and the display leaves after 3.5.
void SharedPostGame::doPayout() {
  auto landed = later(this, [this] {
    releaseReplies();
    after(1.5f, [this] { doAvatars(step(&SharedPostGame::doTrophies)); });
    // Many coins take longer than what lies beside them.
    Tween::AnchoredY(_currencyDisplay, 0, 0.5f).delay(3.5f);
  });
  Tween::AnchoredY(_currencyDisplay, -712, 0.5f).then(later(this, [this, landed] {
    _payout->aToB(landed);
  }));
}

// For a match that does not count.
void SharedPostGame::onlyAvatars(Action then) {
  // Nothing is going to fly here, so there is no landing to wait for.
  releaseReplies();
  // Needs no later of its own, since doAvatars wraps what it is given.
  doAvatars([this, then] {
    _resultIsTold = true;
    after(2, [this, then] { doneAvatars(then); });
  });
}

// Swaps the banner for the two avatars and runs the callback when they are in place. It also fills
// in the trophy and counter of both sides, so it must come before doTrophies, which uses them.
void SharedPostGame::doAvatars(Action then) {
  Tween::Scale(_resultArea, 0, 0.5f).then(later(this, [this] { _resultArea->hide(); }));
  _meArea->show();
  _themArea->show();
  _polishMePoints->setValue(_myPoints);
  _polishThemPoints->setValue(_theirPoints);
  // Hands names, ids and winner to the bindings by key. After a tie both "wonMe" and "wonThem" are
  // false.
  node().need<TieInDispatcher>().dispatch(
      std::make_shared<TieInDataSource>(Map{{"nameMe", _me.who->name()},
                                            {"nameThem", _them.who->name()},
                                            {"avatarMe", _me.who->id()},
                                            {"avatarThem", _them.who->id()},
                                            {"wonMe", _result == GameResult::Win},
                                            {"wonThem", _result == GameResult::Loss}}));
  auto comeIn = [](Side& side, Node& area, float from) {
    const SharedAvatar& avatar = *area.below<SharedAvatar>();
    side.trophy = avatar.trophy();
    // The counter begins at the number from before the match, so that there is something left to
    // count.
    side.trophyCounter = MatchEnd::TrophyCounter(avatar, side.trophies);
    // Beyond their places the two would run into each other.
    return Tween::AnchoredX(area, from, 1).ease(Ease::OutCubic).from();
  };
  SoundPlayer::PlaySound("sfxAvatarScoreboardSwoosh", 1, 1, true);
  // The opponent comes from the right and the player from the left. Both take one second, so it is
  // enough that one of the tweens carries the callback.
  comeIn(_them, *_themArea, offScreen());
  comeIn(_me, *_meArea, -offScreen()).then(later(this, std::move(then)));
}

// The giver's counter runs down as the trophies leave, the receiver's runs up when the first one
// lands.
void SharedPostGame::doTrophies() {
  // After a win doPayout has done this already, so _pause may be called twice. After a loss or a
  // tie this is the first time, and it must precede showMyTrophies, which reads the new number.
  releaseReplies();
  // A change of 12 sends 8 trophies from them to me, one of -5 sends 5 from me to them. Zero takes
  // the same branch as a loss, with no trophies to fly.
  const int delta = _req->field("myDelta").toInt().value_or(0);
  const bool gained = delta > 0;
  if (gained)
    showTheirTrophies();
  else
    showMyTrophies(delta);
  SoundPlayer::PlaySound("sfxBurst");
  const Ref<Node> from = (gained ? _them : _me).trophy, to = (gained ? _me : _them).trophy;
  const Ref<Node> giver = gained ? _themArea : _meArea;
  const Ref<Node> score = (gained ? _polishThemPoints : _polishMePoints)->node().parent();
  // Trophies become children of the giver's area, so that area has to lie over the other one or
  // they would pass beneath the receiver.
  lift(*giver);
  auto trophy = [giver, score] {  // over both avatars, but not over the giver's points
    Ref<Node> art = ABAnimation::SpriteMaker("sprites/icons/rank_icon");
    // Keeps the picture's place in the world although its parent changes.
    art->setParent(giver.get(), Keep::World);
    // Repeated for each trophy, because every new child would otherwise lie over the points.
    score->toLast();
    return art;
  };
  auto landed = later(this, [this, delta](Ref<Node> item) { shakeTrophy(item, delta); });
  ABAnimation::Burst(Sequence(), ABAnimation::Anim_PopFly, trophy, from, to,
                     MatchEnd::Flying(std::abs(delta)), 2, 0.05f, landed)
      .then(step(&SharedPostGame::centerWinner));
}

// A later sibling is drawn over an earlier one. With the areas at 3 and 4, either goes to 4, so an
// area that is on top already stays there.
void SharedPostGame::lift(Node& area) {
  area.setIndex(std::max(_meArea->index(), _themArea->index()));
}

// Runs for every trophy that lands: each gives a sound and a jolt and is destroyed, but only the
// first starts the receiver's counter. The giver's was started in doTrophies.
void SharedPostGame::shakeTrophy(Ref<Node> item, int delta) {
  const bool gained = delta > 0;
  SoundPlayer::PlaySound(gained ? "sfxPlayerTrophy" : "sfxOpponentTrophy");
  // exchange returns the old value, so this is true once and false for each trophy after that.
  const bool isFirst = !std::exchange(_trophiesSet, true);
  if (isFirst && gained) showMyTrophies(delta);
  if (isFirst && !gained) showTheirTrophies();
  Jolt::Give(*(gained ? _me : _them).trophy, 1);
  destroy(item);
}

void SharedPostGame::showMyTrophies(int delta) {
  // 170 to the right in the counter's own coordinates, turned into the world position that
  // SharedPointsDisplay expects.
  const Vector besideCounter = _me.trophyCounter->node().toWorld({170, 0});
  // A change of 0 shows no number beside the counter.
  if (delta != 0) SharedPointsDisplay::Make(delta, besideCounter, 1, CanvasManager::Layer::Modal);
  // The avatar has written the new number already; it counts there from the old one.
  _me.trophyCounter->setValue(_me.trophies, PolishingTextTween::AnimationMode::Never);
  // The goal is read from the user and not worked out from delta, so the text ends on what the
  // user's data says.
  _me.trophyCounter->setValue(_me.who->getInt("trophies"));
}

void SharedPostGame::showTheirTrophies() {
  // The opponent's new number comes from the reply. Without a usable one the old number stays, and
  // the counter does not move.
  _them.trophyCounter->setValue(_req->field("opponentTrophies").toInt().value_or(_them.trophies));
}
