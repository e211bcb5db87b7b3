#pragma once
#include <string_view>

#include "engine/text/Face.h"

// What this device has for emoji, and for letters that no font of the theme shows.
class SystemFonts {
 public:
  static const Face* Find(std::u32string_view element, bool isEmoji);  // none when nothing shows it
  static void ReadAhead();  // which fonts there are; on any thread, so that no frame waits for it
};
