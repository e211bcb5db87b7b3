#include "match_screen/banners/SharedPointsEarnedAlert.h"

#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"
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

void SharedPointsEarnedAlert::pointsEarned(const Turn& turn) {
  using Mode = PolishingTextTween::AnimationMode;
  const bool submitted = turn.reason() == Turn::EndTurnReason::Submission;
  if (!submitted) return;  // the clock has a banner of its own
  const bool celebrated = SharedPostTurn::Reaches(turn, Setting::GoodMovePoints);
  const bool toured = celebrated && SharedPostTurn::Reaches(turn, Setting::SplendidMovePoints);
  Ref<Node> style = toured ? _style3 : celebrated ? _style2 : _style1;
  Ref<PolishingTextTween> counter = toured ? _points3 : celebrated ? _points2 : _points1;
  auto appear = [style, counter, points = turn.points()] {
    style->show();
    counter->setValue(0, Mode::Never);
    counter->setValue(points, Mode::Always);
  };

  _popUp.stop();
  for (const Ref<Node>& look : {_style1, _style2, _style3}) look->hide();
  _container->setPosition({});
  node().setScale(0);
  _popUp = Sequence()
               .wait(toured ? float(turn.primaryTiles().size()) : 0)  // until the camera is back
               .call(later(this, appear))
               .append(Tween::Scale(node(), 1, 0.25f))
               .join(Tween::Fade(node().get<Group>(), 1, 0.1f))
               .append(Tween::LocalMoveY(_container, 100, 0.5f))
               .wait(2)
               .append(Banner::PopOut(node()))
               .then(later(this, [style] { style->hide(); }));
}
