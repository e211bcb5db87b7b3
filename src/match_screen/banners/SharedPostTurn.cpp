/*
 * Plays what follows a finished turn. make turns the played tiles up, queues them in _tiles and
 * takes one of three courses by points and word: stars at once, stomp, or tour. Each of them ends
 * in doNext, which empties the queue star by star and then has the scoreboard count. The wait
 * handed to Banner::Play is worked out apart from these animations, so a change to their timing
 * has to be matched in CelebrationSeconds.
 */
#include "match_screen/banners/SharedPostTurn.h"

#include <algorithm>

#include "base/Random.h"
#include "core/canvas/CameraFinder.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "match/board/Tile.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/Turn.h"
#include "match_screen/assembly/CameraPositionManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/banners/Banner.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/controls/SharedScoreboard.h"
#include "presentation/sound/SoundPlayer.h"

void SharedPostTurn::describe(Class<SharedPostTurn>& c) {
  c.field("_fireworks", &SharedPostTurn::_fireworks)
      .field("_fireworksRoundTwo", &SharedPostTurn::_fireworksRoundTwo);
}

Ref<SharedPostTurn> SharedPostTurn::Make(const Turn& turn, std::function<void()> callback) {
  auto scoring = Banner::Make<SharedPostTurn>("shared/sharedPostTurn");
  scoring->make(turn, std::move(callback));
  return scoring;
}

bool SharedPostTurn::Reaches(int points, Setting::Id threshold) {
  return points >= SettingHelpers::settingInt(threshold);
}

// The next player waits for all of it: along a long word it goes faster.
static constexpr float untilTour = 0.25f, longestTour = 3;
// Up to four letters get 0.75 s each; from there on they share 3 s, so eight get 0.375 s each.
static float secondsPerTile(size_t letters) {
  return std::min(0.75f, longestTour / float(letters));
}
float SharedPostTurn::TourSeconds(size_t letters) {
  return untilTour + secondsPerTile(letters) * float(letters);
}

// Five letters of a splendid word take 0.25 + 5 * 0.6 = 3.25 s of tour, and 8 s with the seal and
// the reading; a merely good word takes 4.75 s whatever its length. Zero also comes out for a turn
// without a primary word, and make takes it as the sign to score plainly.
float SharedPostTurn::CelebrationSeconds(int points, size_t letters) {
  constexpr float sealCoversIt = 3.25f, toRead = 1.5f;
  if (!letters || !Reaches(points, Setting::GoodMovePoints)) return 0;
  const bool toured = Reaches(points, Setting::SplendidMovePoints);
  return (toured ? TourSeconds(letters) : 0) + sealCoversIt + toRead;
}

static constexpr float perStar = 0.2f;

// Keeps the order of the tiles but drops those without a view, so the result can be shorter than
// the list.
static std::vector<Ref<SharedTile>> viewsOf(const std::vector<Tile*>& tiles) {
  std::vector<Ref<SharedTile>> views;
  for (const Tile* tile : tiles)
    if (tile->visual) views.push_back(tile->visual);
  return views;
}

void SharedPostTurn::make(const Turn& turn, std::function<void()> callback) {
  for (const auto& tile : viewsOf(turn.playedTiles())) {
    tile->forceReveal(true);
    _tiles.push_back(tile);
  }
  // The stars of a trapped turn fly to the opponent of the one who played it.
  const Player& scorer = turn.trapped() ? turn.player().opponent() : turn.player();
  if (&scorer != &Context::Get<LocalPlayerManager>()->lowerPlayer())
    _side = SharedTileToScore::ScoreSide::Right;

  const Word word = viewsOf(turn.primaryTiles());
  float seconds = CelebrationSeconds(turn.points(), word.size());
  if (!seconds) {
    seconds = perStar * float(_tiles.size()) + 2.5f;
    doNext();
  } else if (!Reaches(turn.points(), Setting::SplendidMovePoints)) {
    stomp(word, Reaches(turn.points(), Setting::GreatMovePoints));
  } else {
    tour(word);
  }
  if (turn.trapped()) seconds += 1;  // ink lies on it
  Banner::Play(node(), Sequence().wait(seconds), std::move(callback));
}

void SharedPostTurn::stomp(const Word& word, bool superior) {
  if (superior) {
    playFireworks(_fireworks, 0.5f, 1.5f);
    playFireworks(_fireworksRoundTwo, 2.5f, 3);
  } else {
    // Place 3 counts too, so at most four of them go off.
    playFireworks(_fireworks, 1, 2, 3);
  }
  SoundPlayer::PlaySound(superior ? "sfxSuperiorWord" : "sfxAdvancedWord");
  Sequence dance;
  for (size_t i = 0; i < word.size(); ++i)
    dance.insert(perStar * float(i), word[i]->stomp(true, superior));
  constexpr float untilFirstLands = 1.3f;
  after(untilFirstLands, [this] { doNext(); });
}

// The camera goes along the word, near and tilted, while one tile after the other celebrates.
void SharedPostTurn::tour(const Word& word) {
  Ref<Camera> camera = CameraFinder::Main();
  Node& eye = camera->node();
  const Vector rest = eye.worldPosition();
  const float perTile = secondsPerTile(word.size());
  // Keeps the camera's own depth, so that panning changes only x and y. It borrows eye and rest by
  // reference and must not outlive this call.
  auto lookAt = [&](Vector place, float seconds = 0.5f) {
    return Tween::Move(eye, {place.x, place.y, rest.z}, seconds);
  };

  Sequence tour;
  tour.append(lookAt(word.front()->node().worldPosition()))
      .join(Tween::Turn(eye, {0, 0, 15}, 0.5f))
      .join(Tween::Zoom(camera, 4, 0.5f));
  // The tiles are put at fixed times, not appended: with five letters they begin at 0.25, 0.85,
  // 1.45 s and so on, the first while the camera is still on its way.
  float begin = untilTour;
  for (const auto& tile : word) {
    tour.insert(begin, tile->celebrate(perTile))
        .join(lookAt(tile->node().worldPosition(), std::min(0.5f, perTile)))
        .join(Tween::Zoom(camera, 4, perTile / 4))
        .insert(begin + perTile * 0.75f, Tween::Zoom(camera, 3, perTile / 4));
    begin += perTile;
  }
  // Runs after tour has returned, so it holds the camera by value.
  auto finale = [this, camera] {
    // The window may have got another shape meanwhile.
    Tween::Zoom(camera, Context::Get<CameraPositionManager>()->fittingSize(), 0.5f);
    playFireworks(_fireworks, 0, 1);
    playFireworks(_fireworksRoundTwo, 2, 2.5f);
    SoundPlayer::PlayPrioritySound("sfxhundredpointword");
  };
  tour.call(later(this, finale)).append(lookAt(rest)).join(Tween::Turn(eye, {}, 0.5f));
  tour.then(later(this, [this] { doNext(); }));
}

void SharedPostTurn::playFireworks(const std::vector<Ref<Node>>& list, float delayMin,
                                   float delayMax, int toIndex) {
  const size_t count = toIndex < 0 ? list.size() : std::min(list.size(), size_t(toIndex) + 1);
  for (size_t i = 0; i < count; ++i)
    after(float(Random::App().real(delayMin, delayMax)), [firework = list[i]] {
      firework->show();  // and its particles play
      SoundPlayer::PlaySound("sfxFirework");
    });
}

// One star each time; after the last one the scoreboard counts.
void SharedPostTurn::doNext() {
  // Calls itself until the queue is empty: with four tiles the stars start at 0, 0.2, 0.4 and 0.6
  // s, and the scoreboard follows at 0.8 s. Without tiles it counts at once.
  if (!_tiles.empty()) {
    SharedTileToScore::Make(*_tiles.front(), _side);
    _tiles.pop_front();
    after(perStar, [this] { doNext(); });
    return;
  }
  auto* scoreboard = Context::Get<HumanInterfaceManager>()->scoreboard();
  if (scoreboard) scoreboard->animateScores();
}
