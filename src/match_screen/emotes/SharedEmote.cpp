/*
 * Shows an emote or a line of chat in a bubble that pops up and goes away by itself. Make places
 * it at the given origin, scaled to nothing. Both forms of show fill in their content, enter the
 * state for it and end in pop, which plays the sound and runs the animation. The bubble is kept
 * and used again for the next message.
 */
#include "match_screen/emotes/SharedEmote.h"

#include "base/Log.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "presentation/sound/SoundPlayer.h"
#include "social/chat/SharedChatClient.h"

class SharedEmote::StateImage : public MonoState {};
class SharedEmote::StateText : public MonoState {};

void SharedEmote::describe(Class<SharedEmote>& c) {
  c.field("_image", &SharedEmote::_image).field("_text", &SharedEmote::_text);
  c.field("_speechBubble", &SharedEmote::_speechBubble).operation("tapMe", &SharedEmote::tapMe);
  c.states<StateImage, StateText>();
}

Ref<SharedEmote> SharedEmote::Make(bool isMe, const Node& origin) {
  auto bubble = FactoryHelpers::create<SharedEmote>("shared/sharedEmote");
  bubble->make(isMe, origin);
  return bubble;
}

void SharedEmote::make(bool isMe, const Node& origin) {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::Modal);  // above banners
  node().setWorldPosition(origin.worldPosition());
  node().setScale(0);
  // The player's own bubble stays as it was drawn; only the opponent's is turned round.
  if (isMe) return;
  // The bubble is mirrored, and what it holds mirrored back.
  for (Node* part : {_speechBubble.get(), &_image->node(), &_text->node()})
    part->setScale({-1, 1, 1});
}

void SharedEmote::show(const std::string& message) {
  _text->setText(message);
  toState<StateText>();
  pop();
}

void SharedEmote::show(int id) {
  auto emote = TypeSelect::Select("emotes", id);
  if (!emote) {  // the other device may be newer
    Log::Warning("Ignoring the unknown emote " + std::to_string(id));
    // Leaves before the state changes and before pop, so a bubble that is still up keeps its
    // content and its time.
    return;
  }
  _image->setSprite(emote->getSprite("sprite"));
  toState<StateImage>();
  pop();
}

void SharedEmote::pop() {
  SoundPlayer::PlaySound("sfxChatMessage");
  _pop.stop();  // or it would take this one away before its time
  // Takes 1.7 seconds in all: 0.5 to grow, 1 to be read and 0.2 to shrink.
  _pop = Sequence()
             .append(Tween::Scale(node(), 1, 0.5f).ease(Ease::OutBack))
             .wait(1)
             .append(Tween::Scale(node(), 0, 0.2f));
}

void SharedEmote::tapMe() {
  // Only a line of chat leads to the chat; a tap on an emote does nothing.
  if (state<StateText>()) SharedChatClient::OpenToTab(SharedChatClient::MatchRoom);
}
