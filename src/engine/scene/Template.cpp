/*
 * Turns JSON into a prototype tree that the template owns, deletes with itself and copies for each
 * view. Loading by path goes from the text to its JSON and on to the reader, and gives null with a
 * log line when one of the first two fails.
 */
#include "engine/scene/Template.h"

#include "base/Json.h"
#include "base/Log.h"
#include "engine/scene/Resources.h"
#include "engine/scene/TemplateReader.h"

std::shared_ptr<Template> Template::FromJson(const Value& json, const std::string& path) {
  return std::make_shared<Template>(path, TemplateReader(path).read(json));
}

Template::~Template() { delete _prototype; }

Node* Template::Make(const Node& prototype, Node* parent,
                     const std::function<void(Node&)>& before) {
  // The game's hook runs first, so what the caller's function sets stands over it.
  return prototype.copy(parent, [&before](Node& made) {
    if (Made.get()) Made(made);
    if (before) before(made);
  });
}

template <>
std::shared_ptr<Template> Resources::load<Template>(const std::string& path) {
  auto text = Read(path + ".json");
  if (!text) {
    Log::Warning("No template " + path + TemplateReader::Nearest(path));
    return nullptr;
  }
  auto json = Json::Read(*text);
  if (json && json->isMap()) return Template::FromJson(*json, path);
  Log::Error("Template " + path + (json ? " is no node" : " is not JSON, " + Json::Problem(*text)));
  return nullptr;
}
