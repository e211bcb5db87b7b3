#pragma once
#include <memory>

#include "core/dialogs/BlockerListeners.h"
#include "core/dialogs/MonoModal.h"

class Button;
class Group;
class Image;
class Template;

// Beside a dialog and after it in the template: dims what lies under the dialog and lets both come
// and go. While another dialog lies over this one, it steps back: one dialog is seen at a time,
// over one dimmer.
class ModalBlocker : public Component {
  DESCRIBED(ModalBlocker, Component)
 public:
  enum class Animation { None, PopIn };

  Ref<Node> blocker() const { return _blocker; }
  bool closesOnTap() const { return _closeOnBlockerTap; }
  void tap();       // leaves the dialog
  void clearOut();  // the blocker stays, but cannot be seen

  void create() override;
  void start() override;

 private:
  void answerLater(const Ref<Button>& beside);
  void popIn();
  void popOut();
  static void ShowTopmost();
  static bool takeOverDimmer();
  void stepBack(bool back);
  bool dims() const;  // the screen, at this moment
  void modalClosed();

  std::shared_ptr<Template> _blockerTemplate;  // none: that of the kit
  bool _fadeBlocker = true, _closeOnBlockerTap = false;
  Animation _objectAnimation = Animation::PopIn;
  Ref<Node> _blocker;
  Ref<Image> _blockerImage;
  Ref<Group> _presence;  // of the dialog, while it has stepped back
  bool _back = false;
  float _dimmer = 0;  // the alpha of the blocker's picture
  Ref<BlockerListeners> _listeners;
  Ref<MonoModal> _modal;
  Subscription _closing, _closed, _tapped;
};
