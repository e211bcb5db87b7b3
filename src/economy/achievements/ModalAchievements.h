#pragma once

// Not built yet.
class ModalAchievements {
 public:
  static void Make() {}
};
