#pragma once
#include "base/Global.h"
#include "core/machines/MonoStateMachine.h"

class Button;

// The base of every dialog. A dialog class offers a static Make(...), which creates its template
// from "modal/" and calls the instance's make(...); that one puts it on its layer. Its template
// decides which state object shows at first.
class MonoModal : public MonoStateMachine {
  DESCRIBED(MonoModal, MonoStateMachine)
 public:
  enum class ScaleMode { Default, Scale75, ScaleNone };  // Scale75: smaller on big screens

  static const std::vector<Ref<MonoModal>>& OpenModals();  // in order of opening
  static inline Global<Event<MonoModal&>> OnModalOpen;
  static inline Global<Event<MonoModal&>> OnModalClose;  // the dialog has left the list

  Event<> onClose;       // close() was called, or closeAndRetain()
  Event<> onModalClose;  // the dialog is gone, or kept for later
  ScaleMode scaleMode = ScaleMode::Default;

  // The dialog goes at the end of the frame; further calls do nothing. Whoever overrides it asks
  // closing() first.
  virtual void close();
  bool closing() const { return node().dying(); }
  // The player goes without an answer: by the cross, beside the dialog or with the way back. Who
  // has written a long text here is asked first.
  void leave();
  void closeAndRetain();  // hides it until restore(); its blocker does not come back
  void restore();

  static void CloseAll();  // all that are shown
  // The key or button that leads back: cancels the topmost dialog, or closes it. One that insists
  // on an answer stays.
  static void Back();
  static bool HasWayBack();  // whether Back() would do something now
  static inline Global<Event<>> OnBackWithoutDialog;
  // The Enter key presses the only button of a message. What costs or changes something wants a
  // finger.
  static void Enter();
  template <class T>
  static void CloseModalsOfType() {  // the newest first
    CloseWhere([](MonoModal& modal) { return dynamic_cast<T*>(&modal) != nullptr; });
  }

  float restingScale() const;  // what it has when nothing moves

  void create() override;
  void destroyed() override;

 protected:
  // For one without which the game cannot go on: whatever removes it, `again` runs in the next
  // frame and opens it anew.
  void insist(std::function<void()> again);
  void stopInsisting() { _insisting.end(); }

 private:
  static Ref<MonoModal> Topmost();
  Button* wayBack() const;
  static void CloseWhere(bool (*chosen)(MonoModal&));
  void opened();
  void closed();

  Subscription _insisting;
  static inline Global<std::vector<Ref<MonoModal>>> _OpenModals;
};
