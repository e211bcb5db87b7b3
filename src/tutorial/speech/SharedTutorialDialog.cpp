/*
 * Runs a speech box as a state machine. A call to play leaves the line, its ending mode and its
 * callback in the box, where the states pick them up: the first line slides the box in before it
 * is typed, later ones go straight to typing. Once the line stands whole, the callback is passed
 * on to the next frame. A call to clear slides the box out and then destroys its node. The box
 * with a speaker's name only prepares the line and hands it to the same machine.
 */
#include "tutorial/speech/SharedTutorialDialog.h"

#include "base/Utf8.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/system/Device.h"
#include "engine/text/RichText.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Text.h"
#include "presentation/counters/Teletype.h"
#include "presentation/sound/SoundPlayer.h"

using SpeechBox = SharedTutorialDialog;

// In its holder, which stands near the edge that it comes from.
static constexpr float boxShown = -64;

static Enumeration<SpeechBox::EndingMode> endingModes{
    {"None", SpeechBox::EndingMode::None},
    {"Duration", SpeechBox::EndingMode::Duration},
    {"WaitForTap", SpeechBox::EndingMode::WaitForTap}};

// Reached from the end of the typing and from tapMe, which cuts it short.
struct SpeechBox::StateAfterText : MonoState {
  void enter(const Map&) override {
    Ref<SpeechBox> box = machine<SpeechBox>();
    // After tapMe the typing is still under way and would write over the whole line.
    box->_text->node().need<Teletype>().stop();
    box->_text->setText(box->_line);
    box->_pointy->show(box->_endingMode == EndingMode::WaitForTap);
    // The callback leaves the box before it runs, so it may call play, which stores a new one.
    nextFrame(std::exchange(box->_callback, {}));
  }
};

struct SpeechBox::StateText : MonoState {
  void enter(const Map&) override {
    Ref<SpeechBox> box = machine<SpeechBox>();
    box->_tapMe->show(box->_tapMeEnabled);
    // The colours come when it is whole.
    const std::string plain = Text::Escape(RichText::Parse(box->_line).text);
    // Parsing takes the markup out; escaping keeps signs that are meant literally from being read
    // as markup again.
    box->_text->node().need<Teletype>().play(plain,
                                             later(this, [this] { toState<StateAfterText>(); }));
  }
  void exit() override {
    // The box or its prompt may be gone by the time the state ends.
    if (Ref<SpeechBox> box = machine<SpeechBox>(); box && box->_tapMe) box->_tapMe->hide();
  }
};

struct SpeechBox::StateEntering : MonoState {
  void enter(const Map&) override {
    SoundPlayer::PlaySound("sfxTutorialBox");
    // By default from 400 to -64, with a small overshoot from the easing.
    Tween::LocalMoveY(machine<SpeechBox>()->_container, boxShown, 0.5f)
        .ease(Ease::OutBack)
        .then(later(this, [this] { toState<StateText>(); }));
  }
};

struct SpeechBox::StateExiting : MonoState {
  void enter(const Map&) override {
    Ref<Node> container = machine<SpeechBox>()->_container;
    // A clear during the slide in would otherwise leave two tweens pulling at the same position,
    // and the first would still go on to the typing.
    Tween::Stop(container);
    Tween::LocalMoveY(container, machine<SpeechBox>()->_away, 0.5f)
        .ease(Ease::OutBack)
        .then(later(this, [this] { destroy(node()); }));
  }
};

// Operations are looked up by these names at run time, so a new name here must be matched in the
// scripts that call them.
void SpeechBox::describe(Class<SpeechBox>& c) {
  c.field("_container", &SpeechBox::_container).field("_pointy", &SpeechBox::_pointy);
  c.field("_tapMe", &SpeechBox::_tapMe)
      .field("_text", &SpeechBox::_text)
      .field("_away", &SpeechBox::_away);
  c.operation("play", &SpeechBox::play)
      .operation("clear", &SpeechBox::clear)
      .operation("tapMe", &SpeechBox::tapMe);
  c.operation("disableTapMe", &SpeechBox::disableTapMe)
      .operation("enableTapMe", &SpeechBox::enableTapMe);
  c.global("Make", &SpeechBox::Make);
}

Ref<SpeechBox> SpeechBox::Make() {
  return FactoryHelpers::create<SpeechBox>("shared/sharedTutorialDialog");
}

void SpeechBox::create() {
  MonoStateMachine::create();
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::DoNotDestroy);
  // In a browser the plain box shrinks to three quarters; the one with a speaker's name keeps its
  // size.
  const bool isSmaller =
      Device::Platform == Device::Kind::Browser && !info().is(SharedTutorialDialogAlt::Info());
  if (isSmaller) node().setScale(0.75f);
  _container->setAnchored({0, _away});
  _tapMe->hide();
  _pointy->hide();
  // Called once before the timer, so that the hand starts with a single picture and not after a
  // second.
  switchIt();
  every(1, [this] { switchIt(); });
  toState<StateWaiting>();
}

// The pointing hand has two pictures.
void SpeechBox::switchIt() {
  const bool first = !_pointy->child(0)->ownShown();
  _pointy->child(0)->show(first);
  _pointy->child(1)->show(!first);
}

// A line that comes while the box slides in or out is dropped.
void SpeechBox::play(const std::string&, const std::string& text, EndingMode endingMode, float,
                     std::function<void()> callback) {
  // The callback is dropped with the line and will not run.
  if (state<StateEntering>() || leaving()) return;
  _text->setText("");
  _pointy->hide();
  _line = text;
  _endingMode = endingMode;
  // This overwrites the callback of a line that is still being typed.
  _callback = std::move(callback);
  if (state<StateWaiting>())
    toState<StateEntering>();
  else
    toState<StateText>();
}

void SpeechBox::tapCame() { _pointy->hide(); }

void SpeechBox::clear() {
  // A second clear would start the slide out afresh.
  if (!leaving()) toState<StateExiting>();
}

bool SpeechBox::leaving() const { return state<StateExiting>(); }

void SpeechBox::tapMe() {
  // In the other states there is no typing to cut short, and after the text the callback has
  // already been passed on.
  if (state<StateText>()) toState<StateAfterText>();
}

// Takes the prompt away at once, even in the middle of a line, and from later lines until
// enableTapMe.
void SpeechBox::disableTapMe() {
  _tapMeEnabled = false;
  _tapMe->hide();
}

void SharedTutorialDialogAlt::describe(Class<SharedTutorialDialogAlt>& c) {
  c.field("_speakerName", &SharedTutorialDialogAlt::_speakerName)
      .global("Make", &SharedTutorialDialogAlt::Make);
}

Ref<SharedTutorialDialogAlt> SharedTutorialDialogAlt::Make() {
  return FactoryHelpers::create<SharedTutorialDialogAlt>("shared/sharedTutorialDialogAlt");
}

void SharedTutorialDialogAlt::play(const std::string& speaker, const std::string& text,
                                   EndingMode endingMode, float duration,
                                   std::function<void()> callback) {
  // The name is escaped, so that signs of markup in it are shown as they are.
  const std::string line = Utf8::Replace(text, "<NAME>", Text::Escape(Game::Me->name()));
  // A speaker other than "2", an empty one too, counts as Ambervale.
  _speakerName->setText(speaker == "2" ? "Tessaly" : "Ambervale");
  SharedTutorialDialog::play(speaker, line, endingMode, duration, std::move(callback));
}
