#include "social/friends/ModalUserBanned.h"

#include "base/Utf8.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalBlocker.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "server/transport/ServerTime.h"

void ModalUserBanned::describe(Class<ModalUserBanned>& c) {
  c.field("_banReason", &ModalUserBanned::_banReason);
  c.field("_banTimeDescription", &ModalUserBanned::_banTimeDescription);
  c.field("_banTimeDisplay", &ModalUserBanned::_banTimeDisplay);
}

Ref<ModalUserBanned> ModalUserBanned::Make(const std::string& banReason, int64_t banTime) {
  auto dialog = FactoryHelpers::create<ModalUserBanned>("modal/modalUserBanned");
  dialog->make(banReason, banTime);
  return dialog;
}

// The server sends "0" or "false" for a reason that it does not tell.
void ModalUserBanned::make(const std::string& banReason, int64_t banTime) {
  using Layer = CanvasManager::Layer;  // that of the loading screen, whose bar no longer moves
  TransformExtensions::SetCanvasLayer(*node().need<ModalBlocker>().blocker(), Layer::TopMost);
  TransformExtensions::SetCanvasLayer(node(), Layer::TopMost);
  insist([=] { Make(banReason, banTime); });
  std::string upper = Utf8::Upper(banReason);
  bool unknown = upper.empty() || upper == "0" || upper == "FALSE";
  _banReason->setText(
      localized(Localization::BANNED_REASON, {unknown ? localized("Violations") : banReason}));
  _banTime = banTime;
  _banTimeDescription->setText(localized(banTime == ForEver ? Localization::BANNED_PERMANENT
                                                            : Localization::BAN_TIME_REMAINING));
  _banTimeDisplay->setText("");
  _banTimeDisplay->node().show(banTime != ForEver);
}

void ModalUserBanned::frame() {
  MonoModal::frame();
  if (_banTime != ForEver)
    _countdown.show(*_banTimeDisplay, std::max<int64_t>(0, _banTime - ServerTime::Now()));
}
