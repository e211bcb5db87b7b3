/*
 * Shows the notice of a ban and keeps it up to date. Make finds the open notice or creates one,
 * and make fills it and restarts its clock. From then on frame counts down and asks the server now
 * and again, until OnBanEnded closes the dialog.
 */
#include "social/friends/ModalUserBanned.h"

#include <algorithm>

#include "base/Utf8.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalBlocker.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Text.h"
#include "server/transport/ServerRequest.h"
#include "server/transport/ServerTime.h"

void ModalUserBanned::describe(Class<ModalUserBanned>& c) {
  c.field("_banReason", &ModalUserBanned::_banReason);
  c.field("_banTimeDescription", &ModalUserBanned::_banTimeDescription);
  c.field("_banTimeDisplay", &ModalUserBanned::_banTimeDisplay);
}

Ref<ModalUserBanned> ModalUserBanned::Make(const std::string& banReason, int64_t banTime) {
  Ref dialog = Scene::First<ModalUserBanned>();
  // A notice that is already closing can't be used again, as the new text would go away with it.
  if (!dialog || dialog->closing())
    dialog = FactoryHelpers::create<ModalUserBanned>("modal/modalUserBanned");
  dialog->make(banReason, banTime);
  return dialog;
}

// The server sends "0" or "false" for a reason that it does not tell.
void ModalUserBanned::make(const std::string& banReason, int64_t banTime) {
  using Layer = CanvasManager::Layer;  // that of the loading screen, whose bar no longer moves
  TransformExtensions::SetCanvasLayer(*node().need<ModalBlocker>().blocker(), Layer::TopMost);
  TransformExtensions::SetCanvasLayer(node(), Layer::TopMost);
  insist([=] { Make(banReason, banTime); });
  // Upper case serves the comparison alone: "false" and "False" both count as unknown, while a
  // real reason is shown as it was sent.
  std::string upper = Utf8::Upper(banReason);
  bool unknown = upper.empty() || upper == "0" || upper == "FALSE";
  _banReason->setText(
      localized(Localization::BANNED_REASON, {unknown ? localized("Violations") : banReason}));
  _banTime = banTime;
  _banTimeDescription->setText(localized(banTime == ForEver ? Localization::BANNED_PERMANENT
                                                            : Localization::BAN_TIME_REMAINING));
  _banTimeDisplay->setText("");
  _countdown = {};
  _banTimeDisplay->node().show(banTime != ForEver);
  // Counts as a question just asked, so the first one from frame comes after the full interval.
  _asked = ServerTime::Now();
}

void ModalUserBanned::create() {
  MonoModal::create();
  ServerRequest::OnBanEnded->listen(this, [this] {
    // Withdrawn before closing, since insist was given a function that makes the notice again.
    stopInsisting();
    close();
  });
}

// A pardon may come at any time. The answer is either the end or makes the notice anew.
void ModalUserBanned::frame() {
  MonoModal::frame();
  const int64_t now = ServerTime::Now();
  // ForEver is -1, so without the first test every permanent ban would count as over.
  const bool isOver = _banTime != ForEver && now > _banTime;
  if (_banTime != ForEver) _countdown.show(*_banTimeDisplay, std::max<int64_t>(0, _banTime - now));
  // With an end at 1000, questions come at least 60 seconds apart up to 1000, and from 1001 on
  // every 5 seconds.
  if (now - _asked < (isOver ? 5 : 60)) return;
  _asked = now;
  ServerRequest::AskWhetherStillBanned();
}
