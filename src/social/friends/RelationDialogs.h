#pragma once

#include "core/dialogs/MonoModal.h"
#include "core/root/User.h"
#include "data/Forward.h"
#include "engine/ui/Image.h"
#include "main_screen/settings/ModalSupport.h"

class Group;
class Text;
class ToggleStateButton;
class ToggleStateGroup;

// Ends a friendship, blocks a player or reports him.
class ModalUnfriend : public MonoModal {
  DESCRIBED(ModalUnfriend, MonoModal)
 public:
  static Ref<ModalUnfriend> Make(Held<User> who);

  void tapUnfriend();
  void tapBlock();
  void tapReport();
  void tapCancel() { close(); }

 private:
  Ref<Text> _title, _body;
  Ref<Group> _group;
  Ref<Node> _buttonUnfriend;
  Held<User> _who;
};

// Only the choice; the caller says what each does.
class ModalBlockOrReport : public MonoModal {
  DESCRIBED(ModalBlockOrReport, MonoModal)
 public:
  static Ref<ModalBlockOrReport> Make(Action block, Action report, Action both);

  void tapBlock() { choose(_block); }
  void tapReport() { choose(_report); }
  void tapBoth() { choose(_both); }

 private:
  void choose(const Action& action);

  Action _block, _report, _both;
};

// Asks what is wrong with a player, and goes on to the support form.
class ModalReportUser : public MonoModal {
  DESCRIBED(ModalReportUser, MonoModal)
 public:
  static Ref<ModalReportUser> Make(Held<User> who);

  void toggleChanged(ToggleStateButton* button);
  void tapReport();

 private:
  Ref<ToggleStateGroup> _toggles;
  Held<User> _who;
  ModalSupport::ReportReason _reason = ModalSupport::ReportReason::Image;
};
