/*
 * Remembers the emote its cell is bound to; a tap shows it in the player's own bubble through the
 * picker above and sends its id to the other device.
 */
#include "match_screen/emotes/ChickletEmote.h"

#include "core/root/Context.h"
#include "data/tables/TypeRow.h"
#include "engine/names/Class.h"
#include "match/events/SocketQueue.h"
#include "match_screen/emotes/SharedEmotes.h"

void ChickletEmote::describe(Class<ChickletEmote>& c) {
  c.operation("tapEmote", &ChickletEmote::tapEmote);
}

Held<TieInDataSource> ChickletEmote::process(Held<TieInDataSource> source) {
  _emote = source->type();
  return source;
}

void ChickletEmote::tapEmote() {
  node().above<SharedEmotes>()->sentEmote(_emote->id());
  Context::Get<SocketQueue>()->send(SocketQueue::EventCode::Emote, _emote->id(), false);
}
