/*
 * Opens the emoji picker on a tap and hands it the input field. The picker is called by name, so
 * its class need not be included here.
 */
#include "core/EmojiPlacer.h"

#include "engine/scene/Node.h"
#include "engine/ui/InputField.h"
#include "engine/values/Class.h"
#include "server/Config.h"

void EmojiPlacer::describe(Class<EmojiPlacer>& c) {
  c.field("_input", &EmojiPlacer::_input).operation("tapEmoji", &EmojiPlacer::tapEmoji);
}

void EmojiPlacer::tapEmoji() {
  // Parsed at the first tap and then shared by all instances.
  static const NamedCall pick = NamedCall::Parse("ModalPickEmoji.Make");
  pick.run(node(), {_input});
}
