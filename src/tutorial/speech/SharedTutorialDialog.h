#pragma once
#include "core/machines/MonoStateMachine.h"
#include "tutorial/speech/ITutorialDialog.h"

class Text;

// Ambervale's speech box. It slides in with its first line, types each one, and outlives scene
// reloads. It comes from above, or as shared/sharedTutorialDialogLow from below: for panels and
// dialogs whose upper part it speaks of.
class SharedTutorialDialog : public MonoStateMachine, public ITutorialDialog {
  DESCRIBED(SharedTutorialDialog, MonoStateMachine)
 public:
  static Ref<SharedTutorialDialog> Make();

  void play(const std::string& speaker, const std::string& text, EndingMode endingMode,
            float duration, std::function<void()> callback) override;
  void tapCame() override;
  void clear() override;
  bool leaving() const;

  void tapMe();  // shows the rest of the line at once
  void disableTapMe();
  void enableTapMe() { _tapMeEnabled = true; }  // from the next line on

  void create() override;

 private:
  struct StateWaiting : MonoState {};
  struct StateEntering;
  struct StateText;
  struct StateAfterText;
  struct StateExiting;

  void switchIt();

  Ref<Node> _container, _pointy, _tapMe;
  Ref<Text> _text;
  float _away = 400;  // how far above its holder it waits, or below
  std::string _line;
  std::function<void()> _callback;
  EndingMode _endingMode = EndingMode::None;
  bool _tapMeEnabled = true;
};

// The box of the cutscene: it names its speaker, and the player where a line says "<NAME>".
class SharedTutorialDialogAlt : public SharedTutorialDialog {
  DESCRIBED(SharedTutorialDialogAlt, SharedTutorialDialog)
 public:
  static Ref<SharedTutorialDialogAlt> Make();
  void play(const std::string& speaker, const std::string& text, EndingMode endingMode,
            float duration, std::function<void()> callback) override;

 private:
  Ref<Text> _speakerName;
};
