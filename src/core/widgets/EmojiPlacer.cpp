/*
 * Hides its node on handheld devices; elsewhere a tap runs ModalPickEmoji.Make with the input
 * field as its argument.
 */
#include "core/widgets/EmojiPlacer.h"

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/system/Device.h"
#include "engine/ui/InputField.h"

void EmojiPlacer::describe(Class<EmojiPlacer>& c) {
  c.field("_input", &EmojiPlacer::_input).operation("tapEmoji", &EmojiPlacer::tapEmoji);
}

void EmojiPlacer::start() {
  if (Device::IsHandheld()) node().hide();
}

void EmojiPlacer::tapEmoji() {
  // Parsed once, at the first tap, and kept for later ones.
  static const NamedCall pick = NamedCall::Parse("ModalPickEmoji.Make");
  pick.run(node(), {_input});
}
