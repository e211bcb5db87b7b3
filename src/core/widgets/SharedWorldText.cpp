/*
 * Makes a text from its template and plays one tween sequence on its label, which grows from
 * nothing, rests, then moves while it fades.
 */
#include "core/widgets/SharedWorldText.h"

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Text.h"

static constexpr float heightAtLast = 1;  // of the world, wherever it began

void SharedWorldText::describe(Class<SharedWorldText>& c) {
  c.field("_text", &SharedWorldText::_text);
}

Ref<SharedWorldText> SharedWorldText::Make(const std::string& text) {
  auto made = FactoryHelpers::create<SharedWorldText>("shared/sharedWorldText");
  made->make(text);
  return made;
}

void SharedWorldText::make(const std::string& text) {
  Node& label = _text->node();
  _text->setText(text);
  label.setScale(0);
  // The fade is joined to the move and delayed by half its length: the move runs from 0.4 to 0.9,
  // the fade from 0.65 to 0.9, so both end together.
  Sequence()
      .append(Tween::Scale(label, 1, 0.2f).ease(Ease::OutBack))
      .wait(0.2f)
      .append(Tween::MoveY(label, heightAtLast, 0.5f).ease(Ease::InBack))
      .join(Tween::Fade(_text, 0, 0.25f).delay(0.25f).ease(Ease::Linear));
}
