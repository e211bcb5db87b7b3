#pragma once

// Not built yet.
class ModalMessages {
 public:
  static void Make() {}
};
