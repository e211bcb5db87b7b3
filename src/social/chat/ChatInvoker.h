#pragma once
#include "base/Global.h"
#include "engine/scene/Component.h"

// Makes the chat, once in a run, and lets tutorials point at it.
class ChatInvoker : public Component {
  DESCRIBED(ChatInvoker, Component)
 public:
  void beginTutorial();  // the chat lies on the layer of tutorials until endTutorial
  void endTutorial();
  void seenChat();

  void create() override;

 private:
  static inline Global<bool> _Invoked{false};
};
