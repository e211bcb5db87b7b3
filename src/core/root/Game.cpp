/*
 * Shows one context at a time, each made from a template under this node. create() connects the
 * application's events, start() leads to the first context through ready(), and enter() replaces
 * the old one and tells the listeners. reloadScene() stores the next context and a follow-up
 * action where the Game of the coming scene finds them in ready() and start().
 */
#include "core/root/Game.h"

#include "base/Log.h"
#include "core/dialogs/MonoModal.h"
#include "core/root/DelayHost.h"
#include "data/rows/Ostrand.h"
#include "data/texts/LocalizationTemplate.h"
#include "engine/draw/Mesh.h"
#include "engine/draw/Texture.h"
#include "engine/names/Class.h"
#include "engine/net/Web.h"
#include "engine/scene/App.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "engine/ui/WindowEvents.h"

// Lets a callback that waits for the next frame see whether another reload was requested
// meanwhile.
static Global<int> reloads{0};

void Game::describe(Class<Game>& c) {
  c.field("_contexts", &Game::_contexts).field("_initialContext", &Game::_initialContext);
  c.global("reloadScene", &Game::reloadScene);
}

const Held<User>& Game::PreferredMe() { return DeviceMe ? DeviceMe.get() : Me.get(); }
Ref<Node> Game::Context() { return Singleton ? Singleton->_context : nullptr; }

void Game::create() {
  // 1 in the first scene and more after a reload, which is how start() and ready() tell them
  // apart.
  ++_RunCount.get();
  Singleton = this;
  Template::Made = LocalizationTemplate::Translate;
  App::Paused->listen(this, [](bool) { Ostrand::Paused(); });
  WindowEvents::OnBack->listen(this, [] { MonoModal::Back(); });
  WindowEvents::OnEnter->listen(this, [] { MonoModal::Enter(); });
  App::Quitting->listen(this, [] { Ostrand::Quitting(); });
}

void Game::start() {
  // Only the first run goes through StartUp, which is given ready() to call; later runs enter
  // their context right here.
  if (_RunCount == 1 && StartUp.get()) return StartUp(later(this, [this] { ready(); }));
  // Read before ready(), since entering a context may itself call reloadScene(). If this is 1 and
  // the count is 2 a frame later, the action stays stored for the next scene.
  const int reload = reloads;
  ready();
  nextFrame([reload] {
    // The context gave up at once; the action is for the scene that comes.
    if (reload != reloads) return;
    auto andThen = std::exchange(_ReloadAndThen.get(), {});  // first, since it may itself reload
    if (andThen) andThen();
  });
}

void Game::ready() {
  if (_contexts.empty()) return Log::Error("NO CONTEXTS HAVE BEEN CONFIGURED!");
  toContext(_RunCount == 1 ? _initialContext : _ReloadContext.get());
}

// An unknown name still removes the current context; the result is then null and no change is
// announced.
Node* Game::toContext(const std::string& contextName) {
  for (const auto& context : _contexts)
    if (context->prototype().name == contextName) return enter(context.get());
  return enter(nullptr);
}

Node* Game::toContext(int contextIndex) {
  bool known = contextIndex >= 0 && size_t(contextIndex) < _contexts.size();
  return enter(known ? _contexts[size_t(contextIndex)].get() : nullptr);
}

Node* Game::enter(const Template* context) {
  Ref<Node> old = _context;  // stays to the end of the frame
  clearContext();
  if (!context) return nullptr;
  // Its modules look for each other through Game::Context() while they are created.
  Node* entered = context->make(&node(), [&](Node& made) {
    // Others tell the screen by this name, as inMatch() does, so it has to be the template's own.
    made.name = context->prototype().name;
    _context = made;
  });
  OnContextChange(old.get(), entered);
  onContextChange(old.get(), entered);
  return entered;
}

void Game::clearContext() {
  destroy(_context);
  _context = nullptr;
}

void Game::reloadScene(const std::string& toContext, std::function<void()> andThen) {
  ++*reloads;
  // Stored before the event and the load, and kept apart from this component, which belongs to the
  // scene being replaced.
  _ReloadContext = toContext;
  _ReloadAndThen = std::move(andThen);
  OnBeforeSceneReload();
  Scene::Load("Game");
}

void Game::LoadImage(const std::string& url,
                     std::function<void(std::shared_ptr<Material>)> callback) {
  auto request = std::make_shared<Web::Request>();  // holds itself until the answer is there
  *request = Web::Get(
      url, later(this, [url, request, callback = std::move(callback)](const WebReply& reply) {
        // A failed reply and an unusable picture both end as a null texture, so the callback is
        // not called and only the warning is logged.
        auto texture = reply.ok ? Texture::Decode(reply.bytes, Texture::MostDownloaded) : nullptr;
        *request = nullptr;
        if (!texture) return Log::Warning("No picture at " + url);
        callback(std::make_shared<Material>(Material{texture, {}, Material::Plain}));
      }));
}

void Game::WaitOneFrame(std::function<void()> action) { nextFrame(std::move(action)); }

void Game::DelayedCallback(std::function<void()> action, float delay) {
  if (!action) return Log::Error("Trying to schedule a null callback!");
  // The host is made on first use and kept across scene loads, so callbacks that are still pending
  // survive a reload. TickingTimer depends on that for its rhythm.
  if (!_StaticDelayer) {
    Node& host = Node::Make("DelayHost");
    Scene::Keep(host);
    _StaticDelayer = host.add<DelayHost>();
  }
  Delay(std::move(action), delay)(*_StaticDelayer.get());
}

std::function<Timer(Component&)> Game::Delay(std::function<void()> action, float delay) {
  // Leaves open whose timer it becomes: the caller passes the component that hosts it, as
  // DelayedCallback() does with the DelayHost.
  return [action = std::move(action), delay](Component& host) { return host.after(delay, action); };
}
