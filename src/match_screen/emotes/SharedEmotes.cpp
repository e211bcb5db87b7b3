/*
 * Opens and closes the sheet of emotes and handles what is picked from it. The two states do no
 * more than call showPopup, which moves the sheet and decides whether it takes taps. A cell
 * reports its emote to sentEmote, which closes the sheet, shows the emote in the player's own
 * bubble and lets the button rest. Sending it to the opponent is left to the cell.
 */
#include "match_screen/emotes/SharedEmotes.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/lists/MonoTray.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Group.h"
#include "match_screen/emotes/SharedEmote.h"
#include "social/chat/SharedChatClient.h"

class SharedEmotes::StateClosed : public MonoState {
  void enter(const Map&) override { machine<SharedEmotes>()->showPopup(false); }
};
class SharedEmotes::StateOpen : public MonoState {
  void enter(const Map&) override { machine<SharedEmotes>()->showPopup(true); }
};

void SharedEmotes::describe(Class<SharedEmotes>& c) {
  c.field("_popup", &SharedEmotes::_popup)
      .field("_tail", &SharedEmotes::_tail)
      .field("_group", &SharedEmotes::_group)
      .field("_grid", &SharedEmotes::_grid);
  c.field("_chatButton", &SharedEmotes::_chatButton)
      .field("_closeButton", &SharedEmotes::_closeButton);
  c.operation("closeEmotes", &SharedEmotes::closeEmotes)
      .operation("tapOpenChat", &SharedEmotes::tapOpenChat);
  c.states<StateClosed, StateOpen>();
}

Ref<SharedEmotes> SharedEmotes::Make(Vector position, Button& emotesButton, SharedEmote& emote) {
  auto picker = FactoryHelpers::create<SharedEmotes>("shared/sharedEmotes");
  picker->make(position, emotesButton, emote);
  return picker;
}

void SharedEmotes::make(Vector position, Button& emotesButton, SharedEmote& emote) {
  _emotesButton = emotesButton;
  _emote = emote;
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::Modal);  // above banners
  _popup->setWorldPosition(position);
  _popup->setScale(0);
  // Entering the state also turns off the taps, so the unopened sheet does not block the board.
  toState<StateClosed>();
  // Only active rows are offered, in the order the table gives them.
  _grid->fillWith(TypeSelect::Select("emotes")->where("active", "=", "1")->sort("sort_order"));
  _chatButton->parent()->toLast();  // behind the emotes
}

void SharedEmotes::showPopup(bool open) {
  // A sheet opened while it still shrinks would otherwise be pulled by two tweens at once.
  Tween::Stop(_popup);
  if (open) {
    const float button = node().toLocal(_emotesButton->node().worldPosition()).x;
    // The button's place is taken into the sheet's coordinates: with the button at x 300 and the
    // popup at 180, the tail stands at 120. Its height is kept.
    _tail->setAnchored({button - _popup->position().x, _tail->anchored().y});
    Tween::Scale(_popup, 1, 0.5f).ease(Ease::OutBack);
  } else {
    Tween::Scale(_popup, 0, 0.2f);
  }
  // The area beside the sheet takes taps only while the sheet is open.
  _closeButton->touchable = _group->interactable = open;
}

void SharedEmotes::open() {
  if (state<StateOpen>())
    closeEmotes();
  else
    toState<StateOpen>();
}

void SharedEmotes::closeEmotes() {
  if (state<StateOpen>()) toState<StateClosed>();
}

void SharedEmotes::sentEmote(int id) {
  constexpr float rest = 1.5f;  // so that nobody is flooded
  _emotesButton->setInteractable(false);
  // The timer belongs to the button and holds the button alone, so it does not need the picker to
  // turn it on again.
  _emotesButton->after(rest, [button = _emotesButton] { button->setInteractable(true); });
  closeEmotes();
  _emote->show(id);
}

void SharedEmotes::tapOpenChat() {
  closeEmotes();
  SharedChatClient::OpenToTab(SharedChatClient::MatchRoom);
}
