#pragma once
#include <string_view>

#include "engine/text/Face.h"

// What this device has for emoji, and for letters that no font of the theme shows.
class SystemFonts {
 public:
  static const Face* Find(std::u32string_view element, bool isEmoji);  // none when nothing shows it
};
