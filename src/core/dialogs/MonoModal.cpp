#include "core/dialogs/MonoModal.h"

#include "core/helpers/SceneHelpers.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/scene/Scene.h"

static Enumeration<MonoModal::ScaleMode> scaleModes{{"Default", MonoModal::ScaleMode::Default},
                                                    {"Scale75", MonoModal::ScaleMode::Scale75},
                                                    {"ScaleNone", MonoModal::ScaleMode::ScaleNone}};

void MonoModal::describe(Class<MonoModal>& c) {
  c.field("scaleMode", &MonoModal::scaleMode);
  c.operation("close", &MonoModal::close).operation("closeAndRetain", &MonoModal::closeAndRetain);
  c.operation("restore", &MonoModal::restore);
  c.event("onClose", &MonoModal::onClose).event("onModalClose", &MonoModal::onModalClose);
}

const std::vector<Ref<MonoModal>>& MonoModal::OpenModals() { return _OpenModals; }

float MonoModal::restingScale() const {
  return scaleMode == ScaleMode::Scale75 && SceneHelpers::IsBigScreen() ? 0.75f : 1;
}

void MonoModal::create() {
  opened();
  if (restingScale() != 1) node().setScale({restingScale(), restingScale(), 1});
}

void MonoModal::destroyed() {
  MonoStateMachine::destroyed();
  closed();
}

void MonoModal::opened() {
  _OpenModals->emplace_back(this);
  OnModalOpen(*this);
}

void MonoModal::closed() {
  std::erase_if(*_OpenModals, [this](const Ref<MonoModal>& open) { return !open || open == this; });
  onModalClose();
  OnModalClose(*this);
}

void MonoModal::close() {
  if (closing()) return;
  destroy(node());
  onClose();
}

void MonoModal::closeAndRetain() {
  if (closing()) return;
  node().hide();
  onClose();
  closed();
}

void MonoModal::restore() {
  opened();
  node().show();
}

void MonoModal::insist(std::function<void()> again) {
  _insisting = onModalClose.add([again] { nextFrame(again); });
}

void MonoModal::CloseAll() {
  for (MonoModal* modal : Scene::All<MonoModal>()) modal->close();
}

void MonoModal::CloseWhere(bool (*chosen)(MonoModal&)) {
  const auto open = *_OpenModals;
  for (auto modal = open.rbegin(); modal != open.rend(); ++modal)
    if (*modal && chosen(**modal)) (*modal)->close();
}
