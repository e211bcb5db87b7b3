/*
 * Plays the introduction of both players and then hands over to the match. The start hides every
 * part and asks for the tournament's standing while the entrances already play. When they are
 * done, goOn adds the tournament's box if the answer has come by then, hands the avatars over and
 * fades out the rest. The last step removes the view and calls the callback. What the answer
 * brings is kept in fields, so its time of arrival does not disturb the animation.
 */
#include "match_screen/opening/SharedPreGame.h"

#include "base/Numbers.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "core/widgets/SharedItemSwapper.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeRow.h"
#include "data/texts/Localization.h"
#include "economy/tournaments/TierReport.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "match/players/LocalPlayerManager.h"
#include "presentation/counters/Teletype.h"
#include "presentation/flights/ABAnimation.h"
#include "server/platform/PlatformHelpers.h"

static Node& plateOf(const Ref<Text>& name) { return *name->node().parent(); }

// An avatar and its name pop in, with a shower of sparks.
static void addEntrance(Sequence& s, Ref<Node> container, Ref<Node> avatar, const Ref<Text>& name) {
  // The container is checked when this step runs, and without one the avatar comes in without
  // sparks.
  s.call([container] {
    if (container)
      for (Particles* sparks : container->allBelow<Particles>()) sparks->emit(3);
  });
  TweenHelpers::AppendSound(s, "sfxPlayerPopIn")
      .append(Tween::Scale(avatar, 1, 0.5f).ease(Ease::OutBack));
  // Joined to the avatar's tween, so both grow together.
  s.join(Tween::Scale(plateOf(name), 1, 0.5f).ease(Ease::OutBack));
}

void SharedPreGame::describe(Class<SharedPreGame>& c) {
  using T = SharedPreGame;
  c.field("_pointsImage", &T::_pointsImage)
      .field("_books", &T::_books)
      .field("_sparkle", &T::_sparkle);
  c.field("_glint", &T::_glint)
      .field("_tierIcon", &T::_tierIcon)
      .field("_tierProgress", &T::_tierProgress);
  c.field("_tierText", &T::_tierText)
      .field("_tierContain", &T::_tierContain)
      .field("_vsText", &T::_vsText);
  c.field("_p1Name", &T::_p1Name)
      .field("_p1Avatar", &T::_p1Avatar)
      .field("_p1AvatarCont", &T::_p1AvatarCont);
  c.field("_p2Name", &T::_p2Name)
      .field("_p2Avatar", &T::_p2Avatar)
      .field("_p2AvatarCont", &T::_p2AvatarCont);
  c.global("ShowTournament", &T::ShowTournament);
}

Ref<SharedPreGame> SharedPreGame::Make(std::function<void()> callback) {
  PlatformHelpers::Log("We in SharedPreGame");
  auto view = FactoryHelpers::create<SharedPreGame>("shared/sharedPreGame");
  // Stays unseen until typeTierText fades it in.
  view->_pointsImage->setAlpha(0);
  view->_callback = std::move(callback);
  return view;
}

void SharedPreGame::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
  node().toFirst();
  _p1Avart = _p1Avatar->node();
  _p2Avart = _p2Avatar->node();
  // The entrances scale these parts up to 1, so they must start from nothing.
  for (const auto& part : {_p1Avart, _p2Avart, _sparkle, _vsText}) part->setScale(0);
  for (const auto& name : {_p1Name, _p2Name}) plateOf(name).setScale(0);

  PlatformHelpers::Log("EventTierInfoByType");
  TierReport::Ask(false, later(this, [this](const TierReport& report) { gotEventData(report); }));
  playAnimation();
}

void SharedPreGame::gotEventData(const TierReport& report) {
  PlatformHelpers::Log("gotEventData");
  // Without an answer the text stays empty, and goOn takes that as a sign to leave the box out.
  if (!report.told) return;
  const TierReport::Tier *best = report.mine(), *next = report.next();
  _showPointsImage = next != nullptr;
  // Three cases: nothing left to reach gives a full bar, a tier held gives its progress towards
  // the next one, and no tier yet gives 0.
  _tierProgressValue = !next ? 1 : best ? best->progress : 0;
  _tierTextRaw = next ? localized(Localization::POINTS_TO_TIER,
                                  {Numbers::Grouped(next->needed), next->row->getString("name")})
                      : localized("In 1st Place!");
  // The icon shows the tier to be reached, or the one held when there is none above it. With
  // neither, it is left as it is.
  const TierReport::Tier* shown = next ? next : best;
  if (shown) _tierIcon->setSprite(shown->row->getSprite("sprite"));
}

void SharedPreGame::playAnimation() {
  const auto players = Context::Get<LocalPlayerManager>();
  const Held<User> me = players->lowerPlayer().who(), them = players->upperPlayer().who();
  _p1Avatar->run({me->id()});
  _p2Avatar->run({them->id()});
  _p1Name->setText(me->name());
  _p2Name->setText(them->name());

  Sequence s;
  // Runs backwards, from 0 to the present opacity, so the books fade in here.
  s.append(Tween::Fade(_books, 0, 0.25f).from());
  addEntrance(s, _p1AvatarCont, _p1Avart, _p1Name);
  s.wait(0.25f).append(Tween::Scale(_vsText, 1, 0.5f).ease(Ease::OutBack));
  addEntrance(s.wait(0.25f), _p2AvatarCont, _p2Avart, _p2Name);
  // The rest is built only now, because whether the box is shown depends on what has arrived
  // during the entrances.
  s.then(later(this, [this] { goOn(); }));
}

// The opponent's clock does not wait for a slow answer about the tournament.
void SharedPreGame::goOn() {
  Sequence s;
  const int wins = Game::Me->statistic("wins");
  // Needs at least two wins, the switch and a text. An answer that comes after this point is no
  // longer shown.
  if (wins > 1 && ShowTournament && !_tierTextRaw.empty()) addTierBox(s);
  // The avatars must be handed over before the view fades and is destroyed, or they would go with
  // it.
  s.call(later(this, [this] { handOverAvatars(); }));
  s.append(Tween::Fade(_books, 0, 1)).append(Tween::Fade(node().get<Group>(), 0, 1));
  s.then(later(this, [this] { clearOff(); }));
}

void SharedPreGame::addTierBox(Sequence& s) {
  TweenHelpers::AppendSound(s, "sfxTrophyPregamePopup");
  s.append(Tween::LocalMoveY(_tierContain, 800, 0.5f).ease(Ease::OutBack));
  // Started by a call and not appended, so the bar fills for a second while the sequence goes on
  // to the text.
  s.call(later(this, [this] { Tween::Fill(_tierProgress, _tierProgressValue, 1); }));
  s.wait(0.25f).call(later(this, [this] { typeTierText(); }));
  s.append(Tween::LocalMoveX(_glint, -560, 1));
  s.append(Tween::Scale(_sparkle, 1, 0.5f)).join(Tween::Turn(_sparkle, {0, 0, 180}, 1, Spin::Add));
  // All three tweens start together. The sparkle grows for half a second and then, by the delay,
  // shrinks for another half, while the turn lasts the whole second.
  s.join(Tween::Scale(_sparkle, 0, 0.5f).delay(0.5f));
}

void SharedPreGame::typeTierText() {
  _tierText->play(_tierTextRaw);
  // The image belongs to the points still needed, so it is hidden when there is no next tier.
  _pointsImage->node().show(_showPointsImage);
  Tween::Fade(_pointsImage, 1, 0.25f);
}

// They stay on the screen when this view goes, and the scoreboard flies them to their places.
void SharedPreGame::handOverAvatars() {
  for (const auto& [name, avatar] : {std::pair{"myAv", _p1Avart}, std::pair{"theirAv", _p2Avart}}) {
    // The scoreboard looks the avatars up by these names, so both places must agree on them.
    ABAnimation::PRegister(name, avatar);
    TransformExtensions::SetCanvasLayer(*avatar, CanvasManager::Layer::TopMost, true);
  }
}

void SharedPreGame::clearOff() {
  PlatformHelpers::Log("Finally calling our callback in SharedPreGame");
  destroy(node());
  // Comes last, so that what follows starts when both fades are over.
  _callback();
}
