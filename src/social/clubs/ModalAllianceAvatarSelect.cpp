/*
 * Lets the player choose a picture for the club, from the presets or from the device's gallery,
 * sends it to the server and closes. A tapped preset finds the dialog above it and hands over its
 * type. The handlers of the replies capture nothing, so the dialog may be gone when a refusal
 * arrives.
 */
#include "social/clubs/ModalAllianceAvatarSelect.h"

#include "core/dialogs/OpenDialog.h"
#include "data/binding/TieInDataSource.h"
#include "data/tables/TypeRow.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "social/people/PicturePicker.h"
#include "social/people/Refusal.h"

void ModalAllianceAvatarSelect::describe(Class<ModalAllianceAvatarSelect>& c) {
  c.field("_buttonGallery", &ModalAllianceAvatarSelect::_buttonGallery);
  c.operation("tapGallery", &ModalAllianceAvatarSelect::tapGallery);
}

Ref<ModalAllianceAvatarSelect> ModalAllianceAvatarSelect::Make() {
  auto dialog = openDialog<ModalAllianceAvatarSelect>("modal/modalAllianceAvatarSelect");
  dialog->_buttonGallery->show(PicturePicker::Offered());
  return dialog;
}

void ModalAllianceAvatarSelect::pick(const TypeRow& type) {
  ServerBase::AllianceAvatarSet(type.id(), [](const auto& reply) { toldOfRefusal(reply); });
  close();
}

void ModalAllianceAvatarSelect::tapGallery() {
  // The flag stops a second tap while the gallery is open. An empty result clears it for another
  // try; with a picture it stays set until the dialog closes.
  if (std::exchange(_uploading, true)) return;
  PicturePicker::Pick(later(this, [this](const std::string& png) {
    _uploading = !png.empty();
    if (!_uploading) return;
    ServerBase::AllianceAvatarUpload(png, [](const auto& reply) { toldOfRefusal(reply); });
    close();
  }));
}

void ChickletAllianceAvatar::describe(Class<ChickletAllianceAvatar>& c) {
  c.operation("tapMe", &ChickletAllianceAvatar::tapMe);
}

void ChickletAllianceAvatar::tapMe() {
  // Outside this dialog a tap on a preset does nothing.
  if (auto* picker = node().above<ModalAllianceAvatarSelect>())
    picker->pick(*lastDataSource()->type());
}
