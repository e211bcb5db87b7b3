/*
 * Keeps the list of open dialogs and takes each one through opening, closing, hiding and return.
 * create() and restore() enter the list through opened(); destroyed() and closeAndRetain() leave
 * it through closed(). close() only has the node destroyed and raises onClose, while onModalClose
 * follows once the node is really gone. The static methods look up the topmost shown dialog and
 * press its buttons as a finger would.
 */
#include "core/dialogs/MonoModal.h"

#include <algorithm>

#include "core/dialogs/CloseButton.h"
#include "core/dialogs/ModalBlocker.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/helpers/SceneHelpers.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Interface.h"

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

// Only Scale75 on a big screen gives 0.75; ScaleNone rests at 1 just like Default.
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
  // Enter and letters are no longer meant for what lies below. TakesTyping gets them back.
  if (InputField* below = InputField::Focused()) below->blur();
}

// The entry goes before the events are raised, so listeners that read OpenModals() no longer find
// this dialog. Empty entries are swept out as well.
void MonoModal::closed() {
  std::erase_if(*_OpenModals, [this](const Ref<MonoModal>& open) { return !open || open == this; });
  onModalClose();
  OnModalClose(*this);
}

// The node is already dying when onClose runs, so a listener that calls close() again gets no
// second round.
void MonoModal::close() {
  if (closing()) return;
  destroy(node());
  onClose();
}

// Only multiline fields count; text in a field of one line is given up without a question.
static bool holdsLetter(const Node& dialog) {
  return std::ranges::any_of(dialog.allBelow<InputField>(), [](const InputField* field) {
    return field->multiline && field->written();
  });
}

// Leaving closes at once unless a long text would be lost. Then only the "Leave" answer calls
// close(); "Keep writing" has no callback and changes nothing here.
void MonoModal::leave() {
  if (closing() || !holdsLetter(node())) return close();
  auto question = ModalConfirm::Make(localized("What you have written will be lost."), {},
                                     later(this, [this] { close(); }), {}, localized("Leave"),
                                     localized("Keep writing"));
  question->node().setParent(node().parent(), Keep::Local);  // some dialogs lie higher than others
}

// The node lives on, so destroyed() will not run now and closed() has to be called by hand.
void MonoModal::closeAndRetain() {
  if (closing()) return;
  node().hide();
  onClose();
  closed();
}

// Enters the list at its end, so a restored dialog counts as the newest, whatever its place was
// before.
void MonoModal::restore() {
  opened();
  node().show();
}

// The wait for the next frame lets the removal finish before the new dialog is created. It hangs
// on onModalClose, so hiding with closeAndRetain() sets it off too.
void MonoModal::insist(std::function<void()> again) {
  _insisting = onModalClose.add([again] { nextFrame(again); });
}

void MonoModal::CloseAll() {
  for (MonoModal* modal : Scene::All<MonoModal>()) modal->close();
}

// Searches from the newest back and skips hidden dialogs; null when none is shown.
Ref<MonoModal> MonoModal::Topmost() {
  const auto& open = *_OpenModals;
  auto shown = std::find_if(open.rbegin(), open.rend(),
                            [](const auto& modal) { return modal && modal->node().shown(); });
  return shown != open.rend() ? *shown : nullptr;
}

void MonoModal::Back() {
  const auto topmost = Topmost();
  if (!topmost) return OnBackWithoutDialog();
  if (Button* way = topmost->wayBack()) way->click();
}

bool MonoModal::HasWayBack() {
  const auto topmost = Topmost();
  if (!topmost) return OnBackWithoutDialog->any();
  const Button* way = topmost->wayBack();
  return way && way->usable();
}

// None that a finger could not press now: a tutorial may cover it.
static Button* buttonAt(const Node* node, Vector at) {
  // Only the frontmost thing at the point counts. If it does not belong to the node, something
  // covers the button and the answer is null.
  const auto under = Interface::Under(at);
  return node && !under.empty() && under.front()->below(*node) ? &node->need<Button>() : nullptr;
}

// Beside the dialog, else what refuses or closes.
Button* MonoModal::wayBack() const {
  // A blocker that closes on tap is the only way tried, even if it is covered. Otherwise the order
  // is "no", "cancel", "close", then the CloseButtons, and the first one shown and uncovered wins.
  const auto* blocker = node().get<ModalBlocker>();
  if (blocker && blocker->closesOnTap()) return buttonAt(blocker->blocker().get(), {1, 1});
  std::vector<const Node*> ways{node().find("buttons/no"), node().find("buttons/cancel"),
                                node().find("close")};
  for (const CloseButton* button : node().allBelow<CloseButton>()) ways.push_back(&button->node());
  for (const Node* way : ways)
    if (way && way->shown())
      if (Button* button = buttonAt(way, way->toScreen())) return button;
  return nullptr;
}

void MonoModal::Enter() {
  const auto topmost = Topmost();
  const Node* buttons = topmost ? topmost->node().find("buttons") : nullptr;
  // Exactly one button, so a question with two answers is never decided by Enter.
  if (!buttons || buttons->count() != 1) return;
  const Node* only = buttons->child(0);
  if (only->name != "okay" && only->name != "retry") return;
  if (Button* button = buttonAt(only, only->toScreen())) button->click();
}

void MonoModal::CloseWhere(bool (*chosen)(MonoModal&)) {
  // A copy, because close() runs listeners that may open or hide dialogs and so change the list
  // during the loop.
  const auto open = *_OpenModals;
  for (auto modal = open.rbegin(); modal != open.rend(); ++modal)
    if (*modal && chosen(**modal)) (*modal)->close();
}
