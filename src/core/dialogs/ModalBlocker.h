#pragma once
#include <memory>

#include "core/dialogs/BlockerListeners.h"
#include "core/dialogs/MonoModal.h"

class Button;
class Image;
class Template;

// Beside a dialog and after it in the template: dims what lies under the dialog and lets both come and go.
class ModalBlocker : public Component {
  DESCRIBED(ModalBlocker, Component)
 public:
  enum class Animation { None, PopIn };

  Ref<Node> blocker() const { return _blocker; }
  void tap();       // closes the dialog
  void clearOut();  // the blocker stays, but cannot be seen

  void create() override;
  void start() override;

 private:
  void answerLater(const Ref<Button>& beside);
  void popIn();
  void popOut();
  void modalClosed();

  std::shared_ptr<Template> _blockerTemplate;  // none: that of the kit
  bool _fadeBlocker = true, _closeOnBlockerTap = false;
  Animation _objectAnimation = Animation::PopIn;
  Ref<Node> _blocker;
  Ref<Image> _blockerImage;
  Ref<BlockerListeners> _listeners;
  Ref<MonoModal> _modal;
  Subscription _closing, _closed, _tapped;
};
