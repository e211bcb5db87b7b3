/*
 * Colours the letters of the text on its node one at a time, each pass with the other of two
 * colours.
 */
#include "presentation/scenery/CustomVertexColorizer.h"

#include "base/Clock.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"

void CustomVertexColorizer::describe(Class<CustomVertexColorizer>& c) {
  c.field("_fromColor", &CustomVertexColorizer::_fromColor)
      .field("_toColor", &CustomVertexColorizer::_toColor);
}

void CustomVertexColorizer::start() { _textComponent = node().get<Text>(); }

void CustomVertexColorizer::frame() {
  constexpr float perLetter = 0.05f, untilThereIsText = 0.25f;
  if (!_textComponent) return;
  // A long frame is made up for: with 0.05 s left and a frame of 0.12 s, two letters are coloured
  // and 0.03 s remain.
  for (_wait -= Clock::App().frame; _wait <= 0;) {
    const auto& characters = _textComponent->characters();
    if (characters.empty()) {
      _wait += untilThereIsText;
      continue;
    }
    // The text may have become shorter since the last letter.
    _current %= characters.size();
    if (characters[_current].visible)
      _textComponent->setCharacterColour(_current, _cycleCount % 2 ? _toColor : _fromColor);
    _current = (_current + 1) % characters.size();
    if (_current == 0) ++_cycleCount;
    _wait += perLetter;
  }
}
