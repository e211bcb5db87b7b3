#include "main_screen/sync/PlayerMilestonesSync.h"

#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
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
    _next = TypeSelect::Select("player_milestones", recorded() + 1);
    if (!_next) return;
    _ml = _next->getOML("ml");
    _ml->activateEvents();
    _ml->onProgress.listen(this, [this](OstrandML&) { submitWhenMet(); });
    submitWhenMet();
  }

  void submitWhenMet() {
    if (_submitting || _cooldown || !_ml->canAfford()) return;
    _submitting = true;
    Services::Get<SocialNetwork>().event(_next->getString("name"));
    if (auto token = (*_next)["attribution_token"].text(); !token.empty())
      PlatformHelpers::AttributionEvent(std::string(token));
    ServerBase::PlayerMilestone(
        later(this, [this, id = _next->id()](const auto& request) { afterSubmit(request->code() == 1, id); }));
  }

  // The row may move on later than the reply comes, while replies are held back for a reveal.
  void afterSubmit(bool accepted, int id) {
    if (accepted && recorded() < id && ServerRequest::ProcessResponsesPaused())
      return Game::DelayedCallback(later(this, [this, id] { afterSubmit(true, id); }), 1);
    _submitting = false;
    if (recorded() >= id) return doNext();
    _cooldown = true;
    Game::DelayedCallback(later(this, [this] { _cooldown = false; }), 10);
  }

  Held<TypeRow> _next;
  Held<OstrandML> _ml;  // its goal
  bool _submitting = false, _cooldown = false;
};

void PlayerMilestonesSync::describe(Class<PlayerMilestonesSync>&) {}

void PlayerMilestonesSync::start() {
  if (!_Active) _Active = std::make_shared<Tracker>();
}
