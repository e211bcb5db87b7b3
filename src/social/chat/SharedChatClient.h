#pragma once

// Not built yet.
class SharedChatClient {
 public:
  static void OpenToTab(int /*roomTypeId*/) {}
};
