/*
 * Shows one mission of the day at a time, with its progress and reward, and lets the player claim
 * it. detectState picks the mission and showCurrentMission derives the state from its row, so the
 * rows decide what is seen and the states only say which taps and events count. Events of
 * MissionSync, a finished claim and a watched advertisement all lead back to detectState. A tap on
 * a dot goes through viewMission instead, which keeps the player's own choice.
 */
#include "economy/missions/SharedMissionBadge.h"

#include <algorithm>

#include "base/Numbers.h"
#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/texts/Localization.h"
#include "economy/missions/MissionSync.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "economy/sales/ChickletSelectedIcon.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "presentation/counters/Teletype.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/Server.h"
#include "social/people/Refusal.h"

using MissionBadge = SharedMissionBadge;

// Null for an empty payout and also when its first token is not a leaf cell, so callers must test
// the result.
static const OstrandMLLeafCell* firstCell(const OstrandML& payout) {
  return payout.tokens().empty() ? nullptr
                                 : dynamic_cast<const OstrandMLLeafCell*>(payout.tokens()[0].get());
}

// Only the first token decides: a pack followed by something else still counts as a pack.
static bool isSpellPack(const OstrandML& payout) {
  return firstCell(payout) && firstCell(payout)->rowSet() == "spell_packs";
}

// Follows the requirement of the mission on show: each report of progress redraws the bar, and the
// one that meets the goal moves the badge on to StateReady.
struct MissionBadge::StateInProgress : MonoState {
  void with(const Held<OstrandML>& requirement) {
    goal = requirement;
    goal->activateEvents();
    goal->onProgress.listen(this, [this](OstrandML&) {
      machine<MissionBadge>()->showProgress(*goal, false);
      if (goal->canAfford()) toState<StateReady>();
    });
  }
  Held<OstrandML> goal;
};

void MissionBadge::describe(Class<MissionBadge>& c) {
  c.field("_mission", &MissionBadge::_mission).field("_dots", &MissionBadge::_dots);
  c.field("_genericIcon", &MissionBadge::_genericIcon).field("_packIcon", &MissionBadge::_packIcon);
  c.field("_missionText", &MissionBadge::_missionText)
      .field("_progressText", &MissionBadge::_progressText);
  c.field("_progress", &MissionBadge::_progress);
  c.operation("tapClaimGift", &MissionBadge::tapClaimGift)
      .operation("watchedAd", &MissionBadge::watchedAd);
  c.states<StateInProgress, StateReady, StateClaiming, StateDone, StateAllDone>();
}

Ref<MissionBadge> MissionBadge::Make() {
  return FactoryHelpers::create<MissionBadge>("shared/sharedMissionBadge");
}

void MissionBadge::start() {
  // Runs before the sync is looked up, so the badge is filled even where there is none.
  detectState();
  Ref<MissionSync> sync = Context::Get<MissionSync>();
  if (!sync) return;
  sync->onAfterMissionSync.listen(this, [this](const ServerRequest&) { detectState(); });
  sync->onActiveMissionCountChange.listen(this, [this](int count) {
    // Another device may have claimed the one that is offered.
    const bool isClaimed =
        (state<StateInProgress>() || state<StateReady>()) && _currentMission->getBool("claimed");
    // New missions matter here only when all were done; otherwise the one on show stays, so that
    // the player's choice is not lost.
    if (isClaimed || (count > 0 && state<StateAllDone>())) detectState();
  });
  // A club word or a gift may have met another one than is shown.
  sync->onClaimableMissionCountChange.listen(this, [this](int count) {
    // A mission that is ready already keeps its place when another one is met.
    if (count > 0 && state<StateInProgress>()) detectState();
  });
}

// Shows the first one that can be claimed, else the first that is open.
void MissionBadge::detectState() {
  auto missions = Game::Me->getRowSet("missions").where("active", "=", 1)->sort("group");
  _dots->clear();
  // The dots are filled before the claimed missions are erased, so those keep their dots and can
  // still be viewed.
  _dots->fillWith(missions);
  std::erase_if(missions,
                [](const Held<OstrandRow>& mission) { return mission->getBool("claimed"); });
  _mission->show(!missions.empty());
  if (missions.empty()) {
    toState<StateAllDone>();
    return;
  }
  // The order by group settles ties: of three open missions with the second and third met, the
  // second is shown; with none met, the first.
  auto met = std::ranges::find_if(
      missions, [](auto& mission) { return mission->getOML("requires")->canAfford(); });
  _currentMission = met == missions.end() ? missions.front() : *met;
  showCurrentMission();
}

// By a tap on its dot.
void MissionBadge::viewMission(const Held<OstrandRow>& mission) {
  // While a claim is under way the choice is locked, or showing another mission would leave
  // StateClaiming before the reply has come.
  if (mission == _currentMission || state<StateClaiming>()) return;
  _currentMission = mission;
  showCurrentMission();
}

void MissionBadge::showCurrentMission() {
  auto goal = _currentMission->getOML("requires");
  const bool claimed = _currentMission->getBool("claimed");
  // Claimed is tested first, because a claimed mission may still have its requirement met and
  // would otherwise be offered again.
  if (claimed)
    toState<StateDone>();
  else if (goal->canAfford())
    toState<StateReady>();
  else
    toState<StateInProgress>()->with(goal);
  _missionText->node().need<Teletype>().play(_currentMission->getString("name"));
  // Needed here as well, since StateInProgress draws only when progress is reported.
  showProgress(*goal, claimed);
  showReward();
  for (ChickletSelectedIcon* dot : _dots->node().allBelow<ChickletSelectedIcon>())
    dot->setSelected(dot->lastDataSource()->ostrandRow() == _currentMission);
}

void MissionBadge::showProgress(const OstrandML& goal, bool done) {
  // A claimed mission shows a full bar whatever its requirement says now. Otherwise, with a target
  // of 10, a progress of 13 is shown as 10 and a full bar, and 4 fills 0.4 of it.
  const double target = goal.targetHuman(),
               reached = done ? target : std::clamp(goal.progressHuman(), 0.0, target);
  _progressText->setText(Numbers::General(reached) + "/" + Numbers::General(target));
  // Progress may be reported again within the half second that a fill takes, so the old fill is
  // ended before the next one starts.
  Tween::Stop(_progress);
  Tween::Fill(_progress, float(reached / target), 0.5f);
}

// A pack and a single currency have a picture of their own, everything else a common one.
void MissionBadge::showReward() {
  auto payout = _currentMission->getOML("payout");
  _packIcon->show(isSpellPack(*payout));
  _genericIcon->node().show(!isSpellPack(*payout));
  const OstrandMLLeafCell* cell = firstCell(*payout);
  // A currency that comes along with other tokens gets the common picture, since its own would
  // hide the rest.
  const bool oneCurrency = cell && payout->tokens().size() == 1 && cell->rowSet() == "currencies";
  ImageHelpers::SetImage(*_genericIcon,
                         oneCurrency ? cell->typeValue("sprite") : "icons/nav/missions");
}

void MissionBadge::tapClaimGift() {
  // Once the first tap has led to StateClaiming, a second one ends here, so one claim is sent at a
  // time.
  if (!state<StateReady>()) return;
  toState<StateClaiming>();
  // Refusal, pack and closed dialog all end in this, which leaves StateClaiming and picks the next
  // mission.
  const Action decide = later(this, [this] { detectState(); });
  // The mission is captured because a sync may run detectState during the wait and put another one
  // in _currentMission.
  auto answered = [decide, mission = _currentMission](const Held<ServerRequest>& reply) {
    // Read when the reply is in, not at the tap, so that it reflects a claim made in the meantime.
    const bool claimed = mission->getBool("claimed");
    if (toldOfRefusal(reply, claimed, localized("The reward could not be claimed.")))
      return decide();
    const Held<OstrandML> payout = mission->getOML("payout");
    auto reveal = [decide, payout] {
      SoundPlayer::PlaySound("sfxMissionComplete");
      if (isSpellPack(*payout)) return decide();  // it opens by itself
      ModalItemsReceived::Make(payout)->onClose.listen(nullptr, decide);
    };
    showOutcome(*reply, reveal, payout);
  };
  ServerBase::MissionClaim(_currentMission->getInt("type"), answered);
}

// An advertisement buys new missions at once.
void MissionBadge::watchedAd() {
  Server::MissionsRefresh(later(this, [this](const Held<ServerRequest>& reply) {
    // With another code the badge stays as it is.
    if (reply->code() == 1) detectState();
  }));
}
