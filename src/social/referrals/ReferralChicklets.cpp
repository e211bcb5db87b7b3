/*
 * Shows each invited player with his prizes and lets the player claim them. process() keeps the
 * row, start() builds a tray from it and listens, and each update of the row rebuilds the tray. A
 * prize gets its state from the status computed there; a tap either explains the goal or sends a
 * claim, whose reply delivers the prize or tells why not.
 */
#include "social/referrals/ReferralChicklets.h"

#include <algorithm>
#include <utility>

#include "base/Dates.h"
#include "core/dialogs/ModalMessage.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeRow.h"
#include "data/tables/TypeSelect.h"
#include "data/tables/TypeTable.h"
#include "data/texts/Localization.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerRequest.h"
#include "social/card/ModalPlayerCard.h"
#include "social/people/Refusal.h"
#include "social/people/Relation.h"
#include "social/referrals/ReferralAttribution.h"

void ChickletReferredPerson::describe(Class<ChickletReferredPerson>& c) {
  c.field("_rewardTray", &ChickletReferredPerson::_rewardTray)
      .operation("tapMe", &ChickletReferredPerson::tapMe);
}

Held<TieInDataSource> ChickletReferredPerson::process(Held<TieInDataSource> source) {
  _row = source->ostrandRow();
  source->set("name", userOf(_row->getString("userid"))->name());
  source->set("date", Dates::Local(_row->getDouble("time"), DateForm::Named));
  return source;
}

// His row also tells when a prize has been claimed on the player's other device.
void ChickletReferredPerson::start() {
  // The row comes from process(), so without data there is nothing to show or to listen to.
  if (!_row) return;
  showPrizes();
  _row->onUpdate.listen(this, [this](OstrandRow&) { showPrizes(); });
}

void ChickletReferredPerson::showPrizes() {
  using Prize = ChickletReferredPersonPrize;
  // The tray is built anew each time, so a prize can vanish while its claim is under way.
  _rewardTray->clear();
  for (const auto& goal : TypeSelect::Select("referral_rewards")->toList()) {
    auto among = [&](const char* column) {
      return std::ranges::count(ReferralAttribution::Goals(*_row, column), Value(goal->id())) > 0;
    };
    auto source = std::make_shared<TieInDataSource>(goal);
    // "collected" is asked first: a goal that stands in both columns shows as claimed and cannot
    // be claimed again.
    source->set("status", int(among("collected") ? Prize::Collected
                              : among("rewards") ? Prize::Ready
                                                 : Prize::NotReady));
    source->set("who", _row->getInt("userid"));
    _rewardTray->addDefaultChicklet(source);
  }
}

void ChickletReferredPerson::tapMe() { ModalPlayerCard::Make(_row->getString("userid"), false); }

void ChickletReferredPersonPrize::describe(Class<ChickletReferredPersonPrize>& c) {
  // The order must match Status, whose number picks the state: 0 not reached, 1 reached, 2
  // claimed.
  c.operation("tapMe", &ChickletReferredPersonPrize::tapMe)
      .states<StateNotReached, StateReached, StateClaimed>();
}

Held<TieInDataSource> ChickletReferredPersonPrize::process(Held<TieInDataSource> source) {
  toStateByIndex(source->getInt("status"));
  return source;
}

void ChickletReferredPersonPrize::tapMe() {
  const auto goal = lastDataSource()->type();
  // Prizes not yet reached and those already claimed get the description instead.
  if (!state<StateReached>()) {
    ModalMessage::Make(goal->getString("description"), goal->getOML("payout"), false);
    return;
  }
  // A second tap before the reply does nothing.
  if (std::exchange(_claiming, true)) return;
  // Goal and guest are copied because the prize may be gone when the reply comes; the items are
  // delivered even then.
  auto answered = [prize = Ref(this), goal,
                   guest = lastDataSource()->getInt("who")](const Held<ServerRequest>& reply) {
    // Before the refusal is looked at, so that the player can try again after one.
    if (prize) prize->_claiming = false;
    if (toldWhyNot(reply, guest, goal->id())) return;
    if (prize) prize->toState<StateClaimed>();
    ModalItemsReceived::Deliver(*reply, goal->getOML("payout"));
  };
  ServerBase::ReferralRewardClaim(lastDataSource()->getInt("who"), goal->id(), answered);
}

bool ChickletReferredPersonPrize::toldWhyNot(const Held<ServerRequest>& reply, int guest,
                                             int goal) {
  constexpr int enoughForToday = -2;
  // Read after the reply, so that a claim made on another device is seen. If the goal stands in
  // "collected", that sentence goes before the one about today's limit; a missing row counts as
  // not collected.
  const auto row = Game::Me->getRowSet("referred_users").get(guest);
  const bool collected =
      row && std::ranges::count(ReferralAttribution::Goals(*row, "collected"), Value(goal)) > 0;
  std::string why;
  if (reply->code() == enoughForToday)
    why = localized("You have claimed enough prizes for today. This one waits for you.");
  return toldOfRefusal(reply, collected, why);
}

void ChickletReferralRewards::describe(Class<ChickletReferralRewards>&) {}
