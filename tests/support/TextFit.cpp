/*
 * Compares the laid-out text with its rectangle and with the size it asks for; an empty text
 * counts as fitting.
 */
#include "support/TextFit.h"

#include "engine/scene/Node.h"
#include "engine/ui/Text.h"

float fitOf(const Text& text) {
  if (!text.node().isElement() || text.text().empty()) return 1;
  const Rect place = text.node().rect();
  const TextLayout& layout = text.layout();
  // A place of 100 by 40 allows 104 by 54.
  const bool leaves =
      layout.size().x > place.width + 4 || layout.size().y > place.height * 1.25f + 4;
  if (place.width <= 0 || place.height <= 0) return 1;  // not laid out
  if (text.cut() && layout.text().size() < text.text().size()) return 0;
  return leaves ? 0 : layout.fontSize() / text.fontSize();
}
