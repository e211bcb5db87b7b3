/*
 * Shows the points of a turn as a seal that pops up, counts to the total and goes again. One view
 * serves turn after turn: once the players are ready it listens to each of them, and
 * pointsEarned() clears what an earlier run may have left before it builds a new sequence. The
 * points choose one of three styles, and with it the place and the timing.
 */
#include "match_screen/banners/SharedPointsEarnedAlert.h"

#include <algorithm>
#include <limits>

#include "core/helpers/SceneHelpers.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Tile.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/Turn.h"
#include "match_screen/banners/Banner.h"
#include "match_screen/banners/SharedPostTurn.h"
#include "presentation/counters/PolishingTextTween.h"

void SharedPointsEarnedAlert::describe(Class<SharedPointsEarnedAlert>& c) {
  using Alert = SharedPointsEarnedAlert;
  c.field("_style1", &Alert::_style1)
      .field("_style2", &Alert::_style2)
      .field("_style3", &Alert::_style3);
  c.field("_points1", &Alert::_points1)
      .field("_points2", &Alert::_points2)
      .field("_points3", &Alert::_points3);
  c.field("_container", &Alert::_container);
}

Ref<SharedPointsEarnedAlert> SharedPointsEarnedAlert::Make() {
  return Banner::Make<SharedPointsEarnedAlert>("shared/sharedPointsEarnedAlert");
}

void SharedPointsEarnedAlert::start() {
  Context::Get<LocalPlayerManager>()->whenReady(this, [this] { playersReady(); });
}

void SharedPointsEarnedAlert::playersReady() {
  for (Player* player : Context::Get<LocalPlayerManager>()->players())
    player->onPointsEarned.listen(this, [this](Turn& turn, int) { pointsEarned(turn); });
}

// This is the moment to read the new word. The seal covers three columns and, as it rises, four
// rows: none of its letters, and as few as possible of those around it.
static const GameBoardCell& besideWordOf(const Turn& turn) {
  const std::vector<Tile*>& word = turn.primaryTiles();
  // The lowest cost wins. A place at a mean distance of 2.5 from the word's tiles that covers two
  // other tiles costs 2.5 + 2 * 3 = 8.5, while covering a single letter of the word costs at least
  // 100.
  auto cost = [&](const GameBoardCell* place) {
    // These are opposite corners of the covered area; if either is off the board, the place gets
    // the highest cost.
    if (!place->beside(-1, -1) || !place->beside(1, 2)) return std::numeric_limits<float>::max();
    float cost = 0;
    for (const Tile* tile : word)
      cost += distance(place->origin(), tile->cell()->origin()) / float(word.size());
    for (int col = -1; col <= 1; ++col)
      for (int row = -1; row <= 2; ++row)
        if (const Tile* tile = place->beside(col, row)->tile())
          cost += std::ranges::count(word, tile) ? 100 : 3;
    return cost;
  };
  return **std::ranges::min_element(Context::Get<GameBoardManager>()->gameBoard().cells(), {},
                                    cost);
}

void SharedPointsEarnedAlert::pointsEarned(const Turn& turn) {
  using Mode = PolishingTextTween::AnimationMode;
  // A tour needs both thresholds, so whatever is toured is also celebrated.
  const bool celebrated = SharedPostTurn::Reaches(turn.points(), Setting::GoodMovePoints);
  const bool toured =
      celebrated && SharedPostTurn::Reaches(turn.points(), Setting::SplendidMovePoints);
  Ref<Node> style = toured ? _style3 : celebrated ? _style2 : _style1;
  Ref<PolishingTextTween> counter = toured ? _points3 : celebrated ? _points2 : _points1;
  // The points are copied now, because the lambda runs as a step of the sequence, after this
  // method has returned.
  auto appear = [style, counter, points = turn.points()] {
    style->show();
    counter->setValue(0, Mode::Never);
    counter->setValue(points, Mode::Always);
  };

  // A sequence stopped halfway does not reach its last step, which hides its style, so all three
  // are hidden here.
  _popUp.stop();
  for (const Ref<Node>& look : {_style1, _style2, _style3}) look->hide();
  node().setAnchored({});
  if (!celebrated) node().setWorldPosition(SceneHelpers::OnCanvas(besideWordOf(turn).origin()));
  // Takes back the rise of 100 from an earlier run.
  _container->setPosition({});
  node().setScale(0);
  // A plain score begins to go after 0.25 + 0.5 + 1.4 = 2.15 seconds and a celebrated one after
  // 2.75; a tour comes on top of that. The style is shown after the tour, so the counting starts
  // as the seal grows.
  _popUp = Sequence()
               .wait(toured ? SharedPostTurn::TourSeconds(turn.primaryTiles().size()) : 0)
               .call(later(this, appear))
               .append(Tween::Scale(node(), 1, 0.25f))
               .join(Tween::Fade(node().get<Group>(), 1, 0.1f))
               .append(Tween::LocalMoveY(_container, 100, 0.5f))
               .wait(celebrated ? 2 : 1.4f)  // until a banner may come
               .append(Banner::PopOut(node()))
               .then(later(this, [style] { style->hide(); }));
}
