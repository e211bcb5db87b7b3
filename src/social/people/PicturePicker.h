#pragma once
#include <functional>
#include <string>

// Lets the player choose one of the device's pictures as an avatar.
class PicturePicker {
 public:
  static bool Offered();  // on phones
  // Sees to the permission. Answers once: a PNG whose shorter side has 200 pixels, or fewer where it
  // would be too large to send, or "" when there is none.
  static void Pick(std::function<void(const std::string& png)> answer);
  static std::string Shrunk(const std::string& path);  // "" when the file is no picture
};
