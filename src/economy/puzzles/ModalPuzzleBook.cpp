/*
 * Shows the puzzles group by group and pays a reward for each group whose puzzles have all been
 * completed. tapPage is the way to every page, the first included: it fills the tray, hands name
 * and payout to the bindings and gives the group to the claim machine. The machine chooses its
 * state in init from the player's rows, both when a page is shown and when a claim has been
 * answered. Each picture passes through ChickletPuzzleBook::process, which hides what has not been
 * completed yet.
 */
#include "economy/puzzles/ModalPuzzleBook.h"

#include <algorithm>

#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Button.h"
#include "server/commands/ServerBase.h"
#include "server/reports/AnalyticsWrapper.h"
#include "social/people/Refusal.h"

// Counts completions in whatever event they came, unlike RunningPuzzle::completed, which asks
// about the current one. A collection without a row was never completed.
static bool everCompleted(const TypeRow& collection) {
  auto row = Game::Me->getRowSet("collections").get(collection.id());
  return row && row->getInt("completions") > 0;
}

static Held<TypeTable> collectionsOf(int groupId) {
  return TypeSelect::Select("collections")->where("collection_group", "=", groupId);
}

// --- The reward of a group ---

struct PuzzleGroupClaimMachine::StateClaimable : MonoState {
  void enter(const Map&) override {
    Ref<PuzzleGroupClaimMachine> m = machine<PuzzleGroupClaimMachine>();
    const bool all = std::ranges::all_of(collectionsOf(m->_groupId)->toList(),
                                         [](auto& row) { return everCompleted(*row); });
    m->_claimButton->setInteractable(all);
    // exit stops the pulse wherever it is, which may leave the button larger than 1; the next
    // pulse has to start from its normal size.
    m->_claimButton->node().setScale(1);
    if (all)
      pulse = Tween::Scale(m->_claimButton->node(), 1.1f, 1)
                  .ease(Ease::InOutQuad)
                  .loops(-1, Loop::Yoyo);
  }
  // The pulse loops without an end of its own, so it has to be stopped when the state is left.
  void exit() override { pulse.stop(); }
  Tween pulse;
};

void PuzzleGroupClaimMachine::describe(Class<PuzzleGroupClaimMachine>& c) {
  c.field("claimButton", &PuzzleGroupClaimMachine::_claimButton)
      .operation("tapClaim", &PuzzleGroupClaimMachine::tapClaim);
  c.states<StateClaimable, StateClaiming, StateClaimed>();
}

static bool isClaimed(int groupId) {
  return Game::Me->getRowSet("collection_groups").getOrCreate(groupId)->getBool("claimed");
}

void PuzzleGroupClaimMachine::init(int groupId) {
  _groupId = groupId;
  if (isClaimed(groupId))
    toState<StateClaimed>();
  else
    toState<StateClaimable>();
}

void PuzzleGroupClaimMachine::tapClaim() {
  if (!state<StateClaimable>()) return;
  toState<StateClaiming>();
  // Read at the tap, as is the id for the reply: the player may turn the page meanwhile, and
  // _groupId then names another group.
  auto payout = TypeSelect::Select("collection_groups", _groupId)->getOML("payout");
  // For the page that is open by then.
  const Action decide = later(this, [this] { init(_groupId); });
  auto answered = [decide, payout, id = _groupId](const Held<ServerRequest>& reply) {
    // Comes before the look at the refusal, so that the button leaves StateClaiming whatever the
    // answer was. A group that was refused and is not claimed can be tried again.
    decide();
    if (toldOfRefusal(reply, isClaimed(id))) return;
    AnalyticsWrapper::ItemsAcquired(AnalyticsWrapper::AcquisitionType::Soft, "puzzle_complete",
                                    payout);
    ModalItemsReceived::Deliver(*reply, payout);
  };
  ServerBase::CollectionGroupClaim(_groupId, answered);
}

// --- The book ---

void ChickletPuzzleBook::describe(Class<ChickletPuzzleBook>&) {}

Held<TieInDataSource> ChickletPuzzleBook::process(Held<TieInDataSource> d) {
  const bool known = everCompleted(*d->type());
  // Replaced in the data themselves, before they go on to the bindings, so the picture's place
  // shows the silhouette without a case of its own.
  if (!known) d->set("sprite", d->getString("silhouette"));
  d->set("color", known ? "#FFFFFF" : "#550740");
  return d;
}

void ModalPuzzleBook::describe(Class<ModalPuzzleBook>& c) {
  c.field("puzzleTray", &ModalPuzzleBook::_puzzleTray)
      .field("rewardMachine", &ModalPuzzleBook::_rewardMachine);
  c.field("leftButton", &ModalPuzzleBook::_leftButton)
      .field("rightButton", &ModalPuzzleBook::_rightButton);
  c.operation("tapPage", &ModalPuzzleBook::tapPage);
}

Ref<ModalPuzzleBook> ModalPuzzleBook::Make() {
  auto book = openDialog<ModalPuzzleBook>("modal/modalPuzzleBook");
  book->_collectionGroups =
      TypeSelect::Select("collection_groups")->where("active", "=", 1)->sort("id");
  book->tapPage(0);
  return book;
}

// One forth or back; 0 shows the page again.
void ModalPuzzleBook::tapPage(int dir) {
  // A step back relies on unsigned wrap-around: from page 2, adding size_t(-1) gives 1, while from
  // page 0 it gives the largest size_t, which this test turns away. It also returns when there are
  // no groups, before _collectionGroups is indexed.
  if (_page + size_t(dir) >= _collectionGroups.size()) return;
  _page += size_t(dir);
  const TypeRow& group = *_collectionGroups[_page];
  _puzzleTray->clear();
  _puzzleTray->fillWith(collectionsOf(group.id()));
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"titleText", group.getString("name")}, {"payout", group.getOML("payout")}}));
  // This also ends the StateClaiming of the page before. A claim that is still on its way goes on
  // with the id it captured.
  _rewardMachine->init(group.id());
  _leftButton->setInteractable(_page > 0);
  _rightButton->setInteractable(_page + 1 < _collectionGroups.size());
}
