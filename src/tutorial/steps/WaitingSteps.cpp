// Steps that speak, sound and wait.
#include "core/assets/FactoryHelpers.h"
#include "core/dialogs/MonoModal.h"
#include "core/machines/TickingTimer.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/texts/Localization.h"
#include "engine/names/Convert.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Timer.h"
#include "engine/sound/SoundClip.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/ServerBase.h"
#include "tutorial/engine/Tutorial.h"
#include "tutorial/engine/TutorialStep.h"
#include "tutorial/guides/TutorialBlock.h"
#include "tutorial/speech/ITutorialDialog.h"

namespace {
// Speaks the lines of "dialogs" one after another through a single box. play() gets the box,
// doNext() starts a line, and the end of that line leads back to doNext() after a tap, after a
// delay or at once. When the lines run out, finish() either clears the box or leaves it in Retain
// for a later Dialog step.
class Dialog : public TutorialStep {
  using EndingMode = ITutorialDialog::EndingMode;

  void play() override {
    const std::string path =
        _entry.map().has("dialogTemplate") ? text("dialogTemplate") : "shared/sharedTutorialDialog";
    // A box left in Retain is reused if it came from the same template; one from another template
    // is cleared and dropped, so that a new one gets created below. This has to precede the check
    // for an empty path: a kept box has a non-empty template, so it is cleared in that case too.
    _box = TakeOver(*Retain);
    if (_box && *RetainTemplate != path)
      std::exchange(_box, nullptr)->need<ITutorialDialog>().clear();
    if (path.empty()) {
      ServerBase::ErrorLog("Dialog Tutorial prefab is null", -1, {});
      return playCallback();
    }
    if (!_box) _box = FactoryHelpers::create(path);
    // A kept box may still belong to the parent of an earlier step, so it is adopted here just as
    // a new one is.
    parent().own(*_box).toLast();
    RetainTemplate = path;
    doNext();
  }

  // A line may be just its text; it then waits for a tap.
  void doNext() {
    const List& lines = field("dialogs").list();
    if (_currentIndex == lines.size()) return finish();
    // The index moves on before the line is played, so that the callback finds the next line
    // whenever it comes. An empty list finishes at once.
    const Value& line = lines[_currentIndex++];
    const auto ending = line.isText()
                            ? EndingMode::WaitForTap
                            : line["endingMode"].to<EndingMode>().value_or(EndingMode::Duration);
    // Half a second when the line names no delay, but 0 when what it names is not a number.
    const float delay =
        line["endingDelay"].isNone() ? 0.5f : line["endingDelay"].toFloat().value_or(0);
    const std::string speaker = field("speaker").isText() ? text("speaker") : "1";
    // The callback holds copies of ending and delay, since it can run after doNext() has returned.
    _box->need<ITutorialDialog>().play(speaker, textOf(line), ending, delay, later(this, [=, this] {
                                         if (ending == EndingMode::WaitForTap) return awaitTap();
                                         if (ending == EndingMode::None)
                                           doNext();
                                         else
                                           Timer::After(this, delay, [this] { doNext(); });
                                       }));
  }

  // A name that Localization does not know gives null, and the line then falls back on its "text",
  // as a line without isLocalized does.
  static std::string textOf(const Value& line) {
    if (line.isText()) return localized(line.text());
    const char* known = line["isLocalized"] == true
                            ? Localization::ByName(line["localizationKey"].text())
                            : nullptr;
    return localized(known ? known : line["text"].text());
  }

  void awaitTap() {
    TutorialBlock& catcher = TutorialBlock::Make(CanvasManager::Layer::DoNotDestroy);
    parent().own(catcher.node()).name = "DialogTapBlocker";
    catcher.allowClickAnywhere = true;
    catcher.OnBlockHit.listen(this, [this, &catcher] {
      // The blocker goes first; otherwise it would still lie there while doNext() puts up another
      // one for the next line.
      destroy(catcher.node());
      _box->need<ITutorialDialog>().tapCame();
      doNext();
    });
  }

  void finish() {
    // A prefix is enough here, whatever follows "Clear". With another mode the reference in Retain
    // keeps the box for the next Dialog step.
    if (text("clearingMode").starts_with("Clear"))
      _box->need<ITutorialDialog>().clear();
    else
      Retain = _box;
    playCallback();
  }

  static inline Global<Ref<Node>> Retain;  // the box that the next of these steps speaks through
  // The path that the box in Retain was made from; play() compares it with its own.
  static inline Global<std::string> RetainTemplate;
  Ref<Node> _box;
  size_t _currentIndex = 0;
};

// Whole tenths of a second, in which nothing can be touched.
class Sleep : public TutorialStep {
  void play() override {
    // Without a duration it is 30 tenths, so three seconds. Fractions of a tenth are cut off: 0.25
    // gives 2 tenths, and 0.05 gives none, which completes the step without putting up a block.
    const int tenths =
        field("duration").isNone() ? 30 : int(field("duration").toFloat().value_or(0) * 10);
    if (tenths <= 0) return playCallback();
    const Ref<Node> block =
        parent().own(TutorialBlock::Make(CanvasManager::Layer::DoNotDestroy).node());
    _timer = TickingTimer(0.1f, {}, tenths, later(this, [this, block] {
                            destroy(block);
                            playCallback();
                          }));
  }
  // The countdown stops with the tutorial, so the block stays up and goes only when the remaining
  // tenths have run out.
  void onTutorialPaused() override { _timer.pause(); }
  void onTutorialResumed() override { _timer.unpause(); }
  TickingTimer _timer;
};

struct PlaySFX : TutorialStep {
  void play() override {
    auto given = [this](const char* name) {
      return field(name).isNone() ? 1 : field(name).toFloat().value_or(1);
    };
    SoundPlayer::PlaySound(text("audioClipPath"), given("volume"), given("pitch"), true);
    // The clip is fetched for its length alone, as the sound has been started above. A higher
    // pitch ends sooner: 4 seconds at pitch 2 are waited for as 2. With no clip, a muted player or
    // no wish to wait, the step completes at once.
    auto clip = Resources::Get<SoundClip>("sounds/" + text("audioClipPath"));
    if (!clip || SoundPlayer::Mute() || field("waitForCallback") != true) return playCallback();
    Timer::After(this, clip->length() / given("pitch"), [this] { playCallback(); });
  }
};

// The parent's name is the key under which the player's row tells whether it was seen. The command
// is made only if that is not yet "1", and the step completes without waiting for an answer.
struct FlagSeen : TutorialStep {
  void play() override {
    if (Game::Me->personal()->getString(parent().name()) != "1")
      ServerBase::TutorialSeen{parent().name()};
    playCallback();
  }
};

struct OstrandMLWait : TutorialStep {
  void play() override {
    // The condition is made once and lives in the closure, so every check asks the same object.
    completeWhen(
        [condition = OstrandML::Make(field("mlString"))] { return condition->canAfford(); });
  }
};

struct WaitForGameObject : TutorialStep {
  void play() override {
    // The path is looked up again at each check, so an object that appears later is found too.
    completeWhen([this] { return Scene::Find(text("path")) != nullptr; });
  }
};

struct WaitForNoModals : TutorialStep {
  void play() override {
    completeWhen([] { return MonoModal::OpenModals().empty(); });
  }
};

// Neither of these two ever completes.
struct EventConditional : TutorialStep {
  void play() override {}
};

struct PlayTutorial : TutorialStep {
  void play() override {
    // If Create gives nothing for the name, nothing is started.
    if (auto other = Tutorial::Create(text("targetTutorial"))) other->play();
  }
};

// The strings are the names by which step kinds are looked up, and they can differ from the class
// names: "Flag Tutorial Seen" makes a FlagSeen.
const TutorialStep::Kinds waitingSteps{
    {"Dialog", TutorialStep::New<Dialog>},
    {"Sleep", TutorialStep::New<Sleep>},
    {"Play SFX", TutorialStep::New<PlaySFX>},
    {"Flag Tutorial Seen", TutorialStep::New<FlagSeen>},
    {"Ostrand ML Wait", TutorialStep::New<OstrandMLWait>},
    {"Wait For Game Object", TutorialStep::New<WaitForGameObject>},
    {"Wait For No Modals", TutorialStep::New<WaitForNoModals>},
    {"Event Conditional", TutorialStep::New<EventConditional>},
    {"Play Tutorial", TutorialStep::New<PlayTutorial>},
};
}  // namespace
