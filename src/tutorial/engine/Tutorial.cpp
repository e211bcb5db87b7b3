/*
 * Loads a JSON list of steps and runs them in order. playStep makes the step at _playingStep and
 * starts it; the step reports back through onStepComplete, which moves on, or jumps by label,
 * until the list runs out. playingTutorials holds a shared pointer to each running tutorial and so
 * keeps it alive. A normal end calls the completion callback, whereas forceKill runs the collected
 * undo actions and does not call it.
 */
#include "tutorial/engine/Tutorial.h"

#include <algorithm>

#include "base/Json.h"
#include "base/Log.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/scene/App.h"
#include "engine/scene/Node.h"
#include "engine/scene/Resources.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"
#include "tutorial/engine/TutorialStep.h"

static Global<std::vector<std::shared_ptr<Tutorial>>> playingTutorials;

// Gives -1, meaning the plain script, when there is no bucket, no variants column, no entry for
// this name or no number in it.
static int variantOfBucket(const std::string& name) {
  auto bucket =
      TypeSelect::Select("bucket_test_buckets", Game::Me->personal()->getInt("bucket_id"));
  if (!bucket || !bucket->has("tutorial_variants")) return -1;
  const Value variants = bucket->getJson("tutorial_variants");
  return variants.map().has(name) ? variants[name].toInt().value_or(-1) : -1;
}

// For example, "intro" with variant 2 becomes "intro_v2", and with -1 it stays "intro".
static std::string withVariant(const std::string& name, int variant) {
  return variant == -1 ? name : name + "_v" + std::to_string(variant);
}

std::shared_ptr<Tutorial> Tutorial::Create(const std::string& name, int variant) {
  if (!Enabled.get()) return nullptr;
  if (variant == -1) variant = variantOfBucket(name);
  const std::string path = "tutorial/" + withVariant(name, variant);
  auto text = Resources::Read(path + ".json");
  auto script = Json::Read(text.value_or(""));
  if (!script) {
    Log::Error(text ? path + " is not JSON, " + Json::Problem(*text) : "Cannot locate " + path);
    return nullptr;
  }
  return std::make_shared<Tutorial>(name, variant, script->list());
}

std::shared_ptr<Tutorial> Tutorial::Playing(std::string_view name) {
  auto found = std::ranges::find(*playingTutorials, name, &Tutorial::name);
  return found == playingTutorials->end() ? nullptr : *found;
}

// --- Playing ---

void Tutorial::play(std::function<void()> onComplete) {
  // Playing again while it runs first undoes the earlier run, whose callback is then replaced
  // unheard.
  forceKill();
  playingTutorials->push_back(shared_from_this());
  _onComplete = std::move(onComplete);
  _isPlaying = true;
  _playingStep = 0;
  playStep();
}

void Tutorial::playStep() {
  leaveStep();
  if (size_t(_playingStep) < _steps.size()) {
    try {
      (_step = TutorialStep::Make(*this, _steps[size_t(_playingStep)]))->play();
    } catch (...) {
      logCaught(this);
    }
    return;
  }
  // Stopping comes first and the callback is moved out before it is called, so the callback may
  // start this same tutorial again.
  stop();
  std::string reported = withVariant(_name, _variant);
  for (char& c : reported) c = c == ' ' ? '_' : char(std::tolower(c));
  PlatformHelpers::LogFacebookTutorialEvent(reported);
  if (auto then = std::exchange(_onComplete, {})) then();
}

// The index is raised before the event, so listeners already see the next step. One of them may
// kill the tutorial, hence the check afterwards.
void Tutorial::onStepComplete() {
  ++_playingStep;
  onTutorialStepFinished();
  if (!_isPlaying) return;
  if (size_t(_playingStep) < _steps.size()) scheduleServerLog();
  playStep();
}

// Steps without a label read as empty text, so an empty label is refused instead of matching the
// first of them. A jump neither raises onTutorialStepFinished nor logs to the server.
bool Tutorial::jumpTo(std::string_view label) {
  auto target = std::ranges::find_if(
      _steps, [&](const Value& step) { return step["label"].text() == label; });
  if (label.empty() || target == _steps.end()) return false;
  _playingStep = int(target - _steps.begin());
  playStep();
  return true;
}

void Tutorial::leaveStep() {
  if (!_step) return;
  _step->cleanUp();
  // It may be the one that is calling.
  nextFrame([left = std::move(_step), kept = shared_from_this()] {});
  _step = nullptr;
}

// Drops the undo actions without running them, so after a normal end the owned views stay. The
// extra reference lasts into the next frame, because erasing the list entry may release the last
// other one while a method is still running.
void Tutorial::stop() {
  _isPlaying = false;
  _undo.clear();
  nextFrame([kept = shared_from_this()] {});
  std::erase(*playingTutorials, shared_from_this());
}

void Tutorial::forceKill() {
  if (!_isPlaying) return;
  // The step goes first, so that nothing it waits for can fire while the undo actions take its
  // views away.
  leaveStep();
  for (auto undo = _undo.rbegin(); undo != _undo.rend(); ++undo) (*undo)();
  stop();
}

Node& Tutorial::own(Node& view) {
  onKill([owned = Ref<Node>(view)] { destroy(owned); });
  return view;
}

void Tutorial::onKill(std::function<void()> undo) { _undo.push_back(std::move(undo)); }

void Tutorial::pause() {
  _isPaused = true;
  if (_step) _step->onTutorialPaused();
  onTutorialPaused();
}

void Tutorial::unpause() {
  _isPaused = false;
  if (_step) _step->onTutorialResumed();
  onTutorialResumed();
}

// Several steps that finish in one frame make one report, with the index as it stands when sent:
// if steps 3 and 4 both finish, 5 is reported.
void Tutorial::scheduleServerLog() {
  if (std::exchange(_serverLogScheduled, true)) return;
  nextFrame([self = shared_from_this()] {
    self->_serverLogScheduled = false;
    ServerBase::TutorialStep(self->_name, self->_playingStep, self->_variant);
  });
}
