/*
 * Rewrites the text only when the seconds change; a new sigFigs alone changes nothing.
 */
#include "core/helpers/Countdown.h"

#include <utility>

#include "core/helpers/FormatHelpers.h"
#include "engine/ui/Text.h"

void Countdown::show(Text& text, int64_t seconds, int sigFigs) {
  if (std::exchange(_shown, seconds) != seconds)
    text.setText(FormatHelpers::TimeToHuman(seconds, sigFigs));
}
