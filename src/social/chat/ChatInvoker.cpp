/*
 * Makes the shared chat when the first invoker is created, and moves it to another canvas layer
 * for the length of a tutorial.
 */
#include "social/chat/ChatInvoker.h"

#include "core/canvas/TransformExtensions.h"
#include "core/root/Game.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "social/chat/SharedChatClient.h"

void ChatInvoker::describe(Class<ChatInvoker>& c) {
  c.operation("beginTutorial", &ChatInvoker::beginTutorial)
      .operation("endTutorial", &ChatInvoker::endTutorial);
  c.operation("seenChat", &ChatInvoker::seenChat);
}

void ChatInvoker::create() {
  // The exchange sets the flag and returns its old value, so later invokers find true and make no
  // second chat.
  if (!std::exchange(_Invoked.get(), true)) SharedChatClient::Make();
}

static void moveChatTo(CanvasManager::Layer layer) {
  // Without a chat, beginning or ending a tutorial moves nothing.
  if (auto chat = SharedChatClient::Singleton())
    TransformExtensions::SetCanvasLayer(chat->node(), layer);
}

void ChatInvoker::beginTutorial() {
  moveChatTo(CanvasManager::Layer::TopMost);
  // That layer goes with the scene.
  Game::OnBeforeSceneReload->listen(this, [this] { endTutorial(); });
}

void ChatInvoker::endTutorial() { moveChatTo(CanvasManager::Layer::DoNotDestroy); }
void ChatInvoker::seenChat() { ServerBase::TutorialSeen("seen_chat"); }
