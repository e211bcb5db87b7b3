#pragma once

// Not built yet.
class ModalAllianceAvatarSelect {
 public:
  static void Make() {}
};
