/*
 * Follows one milestone at a time: doNext loads the row after the recorded one and watches its
 * goal, submitWhenMet reports it when it is met, and afterSubmit compares the recorded number with
 * the reported one to move on or to rest. Each GetMe starts doNext anew.
 */
#include "main_screen/sync/PlayerMilestonesSync.h"

#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/scene/Timer.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"

class PlayerMilestonesSync::Tracker : public Object {
 public:
  Tracker() {
    ServerBase::OnAfterGetMe->listen(this, [this] { doNext(); });
    doNext();
  }

 private:
  static int recorded() { return Game::Me->personal()->getInt("player_milestone"); }

  void doNext() {
    if (_ml) _ml->dispose();
    // Ids must follow each other without a gap: with 4 recorded, row 5 is looked for, and without
    // it nothing is watched.
    _next = TypeSelect::Select("player_milestones", recorded() + 1);
    if (!_next) return;
    _ml = _next->getOML("ml");
    _ml->activateEvents();
    _ml->onProgress.listen(this, [this](OstrandML&) { submitWhenMet(); });
    submitWhenMet();
  }

  // The social network and the attribution service hear of it before the server.
  void submitWhenMet() {
    if (_submitting || _cooldown || !_ml->canAfford()) return;
    _submitting = true;
    Services::Get<SocialNetwork>().event(_next->getString("name"));
    if (auto token = (*_next)["attribution_token"].text(); !token.empty())
      PlatformHelpers::AttributionEvent(std::string(token));
    // The id is kept, since a GetMe during the request can already have put another row into
    // `_next`.
    auto answered = later(this, [this, id = _next->id()] { afterSubmit(id); });
    ServerBase::PlayerMilestone(
        [answered](const auto&) { ServerRequest::AfterProcessing(answered); });
  }

  // Refused: the goal stays, and rests for a while.
  void afterSubmit(int id) {
    _submitting = false;
    if (recorded() >= id) return doNext();
    _cooldown = true;
    // The end of the rest submits nothing by itself; the next progress of the goal or the next
    // GetMe does.
    Timer::After(this, 10, [this] { _cooldown = false; });
  }

  Held<TypeRow> _next;
  Held<OstrandML> _ml;  // its goal
  bool _submitting = false, _cooldown = false;
};

void PlayerMilestonesSync::describe(Class<PlayerMilestonesSync>&) {}

void PlayerMilestonesSync::start() {
  if (!_Active) _Active = std::make_shared<Tracker>();
}
