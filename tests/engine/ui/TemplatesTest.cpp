// Loads every template that ships with the game.
#include <filesystem>

#include "base/Files.h"
#include "base/Json.h"
#include "engine/names/ClassInfo.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Control.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Scroll.h"
#include "support/Stage.h"

namespace fs = std::filesystem;

// Gives the paths relative to the resources and without extension, the form in which
// Resources::Get is asked for them. They are sorted because a directory is walked in no fixed
// order.
static std::vector<std::string> templatePaths() {
  std::vector<std::string> paths;
  const fs::path resources = Files::App() / "resources";
  for (const auto& entry : fs::recursive_directory_iterator(resources)) {
    if (entry.path().extension() != ".json") continue;
    const std::string text = Files::Read(entry.path()).value_or("");
    auto json = Json::Read(text);
    EXPECT_EQ(Json::Problem(text), "") << entry.path();
    // A template is a map without a textual "type" that has at least one of "components",
    // "children" and "use". A map with only "use" is taken; one with "children" and a "type" of
    // "x" is passed over.
    bool isTemplate = json && json->isMap() && !(*json)["type"].isText() &&
                      !((*json)["components"].isNone() && (*json)["children"].isNone() &&
                        (*json)["use"].isNone());
    if (isTemplate)
      paths.push_back(fs::relative(entry.path(), resources).replace_extension().string());
  }
  std::sort(paths.begin(), paths.end());
  return paths;
}

// One touchable graphic on the node or anywhere below it is enough, so a control may leave its
// touches to a child.
static bool takesTouches(const Node& node) {
  for (Component* part : node.components())
    if (auto* graphic = dynamic_cast<Graphic*>(part); graphic && graphic->touchable) return true;
  return std::any_of(node.children().begin(), node.children().end(),
                     [](Node* child) { return takesTouches(*child); });
}

// It is created when first shown, so it would never hear that it should be shown.
static bool showsItself(const Node& node) {
  for (Component* part : node.components()) {
    const Field* applyTo =
        part->info().simpleName() == "TieInReceiver" ? part->info().field("applyTo") : nullptr;
    if (applyTo && applyTo->get(*part).text() == "Enabled") return true;
  }
  return false;
}

// Layouts place only what has a "rect", and a picture or text without one has no size.
static bool hasItsRect(const Node& node) {
  // A missing "rect" is accepted where the parent is no element, or where the node has neither a
  // graphic nor an element among its children. A bare holder of logic passes, the same node with a
  // picture does not.
  const bool lies = node.parent() && node.parent()->isElement();
  return node.isElement() || !lies ||
         (!node.get<Graphic>() && std::ranges::none_of(node.children(), &Node::isElement));
}

static void check(const Node& node) {
  bool control = node.get<Control>() || node.get<Scroll>();
  EXPECT_TRUE(!control || takesTouches(node))
      << node.path() << ": nothing on this control can be touched";
  EXPECT_TRUE(node.ownShown() || !showsItself(node))
      << node.path() << " is hidden and would have to show itself";
  EXPECT_TRUE(hasItsRect(node)) << node.path() << " lacks its \"rect\": nobody would see it";
  for (const Node* child : node.children()) check(*child);
}

TEST(Templates, AllCanBeMadeAndTouched) {
  Stage stage;
  auto paths = templatePaths();
  // Without this, a wrong folder or filter would leave the loop with nothing to do and the test
  // would pass.
  EXPECT_GT(paths.size(), 20u);
  for (const std::string& path : paths) {
    SCOPED_TRACE(path);
    // One template that throws is recorded as a failure under its path, and the rest are still
    // tried.
    try {
      if (auto made = Resources::Get<Template>(path)) {
        check(made->prototype());
        EXPECT_TRUE(made->prototype().isElement() || !path.starts_with("items/"))
            << "A list places only what has a \"rect\"";
      }
    } catch (const std::exception& problem) {
      ADD_FAILURE() << problem.what();
    }
  }
}
