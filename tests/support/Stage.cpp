#include "support/Stage.h"

#include <unistd.h>

#include "engine/scene/Template.h"
#include "engine/system/Files.h"
#include "engine/system/Log.h"
#include "engine/values/Global.h"

Stage::Stage() {
  GlobalState::ResetAll();
  Files::UseData(std::filesystem::temp_directory_path() / ("pellorin-test-" + std::to_string(getpid())));
  Files::Remove(Files::Data());
  Files::MakeFolder(Files::Data());
  Template::Strict = true;
  Log::Deliver();
  _logged = Log::Added->add([this](const std::string& text, const std::string&, Log::Level level) {
    _log.push_back(text);
    if (level < Log::Level::Error) return;
    for (const std::string& part : _expected)
      if (text.find(part) != std::string::npos) return;
    ADD_FAILURE() << "Logged: " << text;
  });
}

Stage::~Stage() {
  App::End();
  Log::Deliver();
  Files::Remove(Files::Data());
}

void Stage::frame(int count, float seconds) {
  for (; count > 0; --count) {
    Clock::App().advance(seconds);
    App::Frame();
  }
}

void Stage::run(float seconds) { frame(int(seconds * 60 + 0.5f)); }

Node& Stage::node(std::string_view path) const {
  Node* found = Scene::Find(path);
  if (!found) throw std::runtime_error("No node " + std::string(path) + " is shown");
  return *found;
}
