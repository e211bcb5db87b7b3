/*
 * Stages the story told around two practice matches: the owl _qv, its cage and locks, the naming
 * of the player and a gift. The operations registered in describe start tweens or sequences and
 * return at once, so the caller has to time the beats itself. Progress is kept as marks in the
 * player's personal data, written through Reach and read back through Chapter. The matches are set
 * up through the static settings of PlayState, which have to be in place before the play scene
 * loads.
 */
#include "tutorial/cutscene/SharedTutorialCutscene.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "main_screen/settings/ModalSetField.h"
#include "main_screen/sync/InformationTracker.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/Server.h"

using Cutscene = SharedTutorialCutscene;

// The same user is the opponent in both matches.
static Held<User> tutorialOpponent() { return OstrandAuthorityServer::Singleton().get<User>(3); }

// Scripts reach the members by the names given here, so renaming one breaks the scripts that use
// it. Note that nameSet is registered without the leading underscore of its field.
void Cutscene::describe(Class<Cutscene>& c) {
  c.field("_locks", &Cutscene::_locks)
      .field("_qv", &Cutscene::_qv)
      .field("_nightSky", &Cutscene::_nightSky);
  c.field("_cage", &Cutscene::_cage)
      .field("_giftHolder", &Cutscene::_giftHolder)
      .field("nameSet", &Cutscene::_nameSet);
  c.global("Make", &Cutscene::Make)
      .global("Dev", &Cutscene::Dev)
      .global("Outcome", &Cutscene::Outcome);
  c.global("Reach", &Cutscene::Reach)
      .global("Chapter", &Cutscene::Chapter)
      .global("Finished", &Cutscene::Finished);
  c.operation("strikePose", &Cutscene::strikePose).operation("showLocks", &Cutscene::showLocks);
  c.operation("tapEditName", &Cutscene::tapEditName).operation("saveName", &Cutscene::saveName);
  c.operation("setNameClosed", &Cutscene::setNameClosed)
      .operation("prepFirstMatch", &Cutscene::prepFirstMatch);
  c.operation("prepForSecondMatch", &Cutscene::prepForSecondMatch)
      .operation("toSecondGame", &Cutscene::toSecondGame);
  c.operation("fadeOut", &Cutscene::fadeOut)
      .operation("fadeIn", &Cutscene::fadeIn)
      .operation("dispose", &Cutscene::dispose);
  c.operation("addLocks", &Cutscene::addLocks).operation("removeLock", &Cutscene::removeLock);
  c.operation("placeQVAtBottom", &Cutscene::placeQVAtBottom)
      .operation("happyBirthDay", &Cutscene::happyBirthDay);
  c.operation("flyAround", &Cutscene::flyAround).operation("removeOwl", &Cutscene::removeOwl);
  c.operation("dropInGift", &Cutscene::dropInGift).operation("hideGift", &Cutscene::hideGift);
}

Ref<Cutscene> Cutscene::Make() {
  auto scene = FactoryHelpers::create<Cutscene>("shared/sharedTutorialCutscene");
  TransformExtensions::SetCanvasLayer(scene->node(), CanvasManager::Layer::DoNotDestroy);
  return scene;
}

void Cutscene::fadeTo(float alpha, float seconds) {
  Tween::Fade(node().need<Group>(), alpha, seconds);
}

// Both names have to exist in the scene and among the sprites. The hop stretches the figure to
// 0.96 by 1.08, then OutBack carries it slightly past full size before it settles at 1.
void Cutscene::strikePose(const std::string& figure, const std::string& picture) {
  Node& who = *node().find(figure);
  who.show();
  who.need<Image>().setSprite(Sprite::Find(picture));
  Sequence()
      .append(Tween::Scale(who, {0.96f, 1.08f, 1}, 0.1f))
      .append(Tween::Scale(who, 1, 0.3f).ease(Ease::OutBack));
}

// --- The chapters ---

static std::string markOfChapter(int chapter) { return "seen_chapter" + std::to_string(chapter); }

// The mark is the key that Chapter looks up, so both go through markOfChapter.
void Cutscene::Reach(int chapter) { ServerBase::TutorialSeen{markOfChapter(chapter)}; }

// Counts down from the last chapter and stops at the first mark that is set, so gaps do not
// matter: with only seen_chapter2 set, 3 fails and 2 is returned. A further chapter needs a higher
// starting number.
int Cutscene::Chapter() {
  int chapter = 3;
  while (chapter > 0 && Game::Me->personal()->getInt(markOfChapter(chapter)) != 1) --chapter;
  return chapter;
}

int Cutscene::Finished() { return Game::Me->personal()->getInt("mainTutorial") != 0; }

// --- The name ---

void Cutscene::tapEditName() {
  auto dialog = ModalSetField::Make(
      Game::Me->name(), localized(Localization::SET_NAME),
      later(this, [this](const std::string& name) { saveName(name); }),
      ModalSetField::EditType::SingleLine, 32, 4, true, CanvasManager::Layer::DoNotDestroy);
  // The flag hangs on the closing of the dialog and not on the server's answer, so whatever waits
  // for nameSet is not held up by the request.
  dialog->onClose.listen(this, [this] { setNameClosed(); });
  // Typing replaces the made-up one.
  if (InputField* input = InputField::Focused()) input->press(InputField::Key::All);
}

void Cutscene::saveName(const std::string& newName) {
  // The local row takes the name at once, ahead of the reply.
  Game::Me->getOrCreateDefaultRow()->set("name", newName);
  ServerBase::SetName(newName, InformationTracker::ByPlayer, [](const auto& reply) {
    constexpr int profane = -6;
    if (reply->code() == profane)
      ModalMessage::Sorry(localized(Localization::FILTERED_NAME_WARNING));
  });
}

// --- The two matches ---

int Cutscene::Outcome() {
  // A draw counts as 1, like a loss: 50 to 50 gives 1, 50 to 49 in the player's favour gives 0.
  const Player& me = Context::Get<LocalPlayerManager>()->lowerPlayer();
  return me.opponent().points() >= me.points();
}

void Cutscene::prepFirstMatch() {
  PlayState::LocalMultiplayerSettings =
      LocalMultiplayerSettings(tutorialOpponent(), false, Game::Me, true);
}

// The two sides swap places against the first match, so the player opens this one. Each flag moves
// along with its user.
void Cutscene::prepForSecondMatch() {
  PlayState::LocalMultiplayerSettings =
      LocalMultiplayerSettings(Game::Me, true, tutorialOpponent(), false);
}

// The settings come before the reload, since the new play scene is to start with them. The quick
// fade then takes the cutscene out of the way of the match.
void Cutscene::toSecondGame() {
  prepForSecondMatch();
  Game::reloadScene("contextPlay");
  fadeTo(0, 0.1f);
}

// --- The locks ---

void Cutscene::addLocks() {
  const Vector beak = Scene::Find("tessalyTutorial")->toWorld({-120, 276, 0});
  Sequence locking;
  // Starts at 1: the first lock is left as it is.
  for (size_t i = 1; i < _locks.size(); ++i) {
    const Ref<Node> lock = _locks[i];
    // The final place is read before the lock is moved to the beak, and the sequence later flies
    // it back there. The moves to the beak happen at once for all these locks, while their flights
    // follow one after another, which is why a lock is shown just as its own flight begins.
    const Vector place = lock->worldPosition();
    lock->setWorldPosition(beak);
    TweenHelpers::AppendSound(locking, "sfxFavouriteSpells").call(later(this, [lock] {
      lock->show();
    }));
    ABAnimation::Anim_ArcDown(locking, lock, place, 0.5f)
        .join(Tween::Turn(lock, {0, 0, 720}, 0.5f, Spin::Add));
    // Zero angles are the closed position, the same that showLocks sets directly.
    locking.wait(0.25f).append(Tween::Turn(lock->find("top"), {}, 0.25f));
    TweenHelpers::AppendSound(locking, "lock").append(Tween::Shake(lock, 0.15f, Vector{10, 10, 0}));
  }
}

// Sets the state without animation: a count of 2 shows locks 0 and 1 and hides the rest, and 0
// hides them all. Hidden locks are closed too, ready to be shown later.
void Cutscene::showLocks(int count) {
  for (int i = 0; const Ref<Node>& lock : _locks) {
    lock->show(i++ < count);
    lock->find("top")->setAngles({});
  }
}

// The index counts from 0, and one out of range throws from at().
void Cutscene::removeLock(int i) {
  const Ref<Node> lock = _locks.at(size_t(i));
  Sequence breaking;
  // Brings the owl back to the middle at full size, undoing the half size of placeQVAtBottom.
  breaking.append(Tween::LocalMove(_qv, {0, -100, 0}, 0.5f)).join(Tween::Scale(_qv, 1, 0.5f));
  // The shakes grow from 10 to 20 to 30 units, while the last sound argument climbs from 1 through
  // 1.25 to 1.5.
  for (float round : {1.0f, 2.0f, 3.0f}) {
    breaking.append(Tween::Shake(lock, 0.5f, Vector{10, 10, 0} * round));
    TweenHelpers::AppendSound(breaking, "sfxAchievementUnlocked", 1, 0.75f + round / 4).wait(0.25f);
  }
  breaking.call(later(this, [lock] { lock->find("sparks")->show(); }));
  TweenHelpers::AppendSound(breaking, "sfxgiftBoxOpen")
      .append(Tween::Turn(lock->find("top"), {0, 0, -70}, 0.25f));
  // The fall lasts 2 seconds, in which -7200 degrees make 20 full turns.
  ABAnimation::Anim_ArcDown(breaking, lock, Vector{-300, 100, 0}, 2)
      .join(Tween::Turn(lock, {0, 0, -7200}, 2, Spin::Add));
}

// --- The owl and its gift ---

void Cutscene::placeQVAtBottom() {
  destroy(_nightSky);
  _qv->toLast();
  Tween::Scale(_qv, 0.5f, 0.5f);
  Tween::LocalMove(_qv, {300, -800, 0}, 0.5f);
}

void Cutscene::happyBirthDay() { SoundPlayer::PlayPrioritySound("sfxHappyBirthday"); }

// Swaps the sitting figure for the flying one and puts the owl at the cage's place among its
// siblings. After the first move it swings between two points; 99 loops of 2 seconds keep that
// going for about 198 seconds.
void Cutscene::flyAround() {
  _qv->find("sitting")->hide();
  _qv->find("breakFree")->show();
  node().find("confetti")->show();
  _qv->setIndex(_cage->index());
  Sequence()
      .append(Tween::LocalMove(_qv, {-240, 270, 0}, 1).ease(Ease::InOutSine))
      .append(Tween::LocalMove(_qv, {220, 340, 0}, 2).ease(Ease::InOutSine).loops(99, Loop::Yoyo));
}

// The model comes from row 1 of win_gifts and starts at scale 0, so that it can grow into view.
// The server is told right away, without waiting for the animation.
void Cutscene::dropInGift() {
  _gift = FactoryHelpers::create(TypeSelect::Select("win_gifts", 1)->getString("model"));
  _gift->setParent(_giftHolder.get());
  _gift->setScale(0);
  node().find("giftSparks")->show();
  Sequence()
      .append(Tween::Scale(_gift, 1, 0.5f))
      .append(Tween::Turn(_gift, {0, 720, 0}, 2, Spin::Add));
  Server::WingiftTutorial();
}

// Needs dropInGift to have run, as _gift is empty before. The callback holds its own reference, so
// it does not depend on the field when the 5 seconds are over.
void Cutscene::hideGift() {
  Tween::Scale(_gift, 0, 5).then([gift = _gift] { destroy(gift); });
}
