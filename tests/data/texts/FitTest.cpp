// The French of the templates fits where the English stands.
#include <set>

#include "base/Files.h"
#include "core/assets/FactoryHelpers.h"
#include "core/dialogs/MonoModal.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Text.h"
#include "support/RealGame.h"

namespace {
using Fits = std::map<std::string, std::pair<std::string, float>>;

// How well a text fits its place: its size as a share of the one that it should have, or 0 when it
// leaves the place.
float fitOf(const Text& text) {
  if (!text.node().isElement() || text.text().empty()) return 1;
  const Rect place = text.node().rect();
  const TextLayout& layout = text.layout();
  // Allows a little overhang: a place of 200 by 40 holds a text up to 204 wide and 54 high.
  const bool leaves =
      layout.size().x > place.width + 4 || layout.size().y > place.height * 1.25f + 4;
  if (place.width <= 0 || place.height <= 0) return 1;  // not laid out
  if (text.cut() && layout.text().size() < text.text().size()) return 0;
  // A text meant for size 24 but laid out at 18 gives 0.75.
  return leaves ? 0 : layout.fontSize() / text.fontSize();
}

void measure(const Node& node, const std::string& path, Fits& fits) {
  if (const auto* text = node.get<Text>())
    fits.emplace(path, std::pair(text->text(), fitOf(*text)));
  // Numbers children of the same name, as in "row", "row1", "row2", so that each place has its own
  // path and the same one in both languages.
  std::map<std::string, int> seen;
  for (const Node* child : node.children()) {
    const int twin = seen[child->name]++;
    measure(*child, path + "/" + child->name + (twin ? std::to_string(twin) : ""), fits);
  }
}

// Only what is seen and how it is laid out; nothing of the game runs.
void still(Node& node) {
  static const std::set<std::string_view> kept{"Text",          "Image",       "Row", "Column",
                                               "LayoutElement", "CentredGrid", "Grid"};
  // Goes through a copy of the list, because removing a component changes the original.
  for (Component* part : std::vector(node.components()))
    if (!kept.contains(part->info().simpleName())) node.remove(*part);
  // Hidden parts are shown so that their texts are laid out and measured as well.
  node.show();
  for (Node* child : node.children()) still(*child);
}

Fits fitsOf(RealGame& game, const std::string& path) {
  Fits fits;
  Node* made = Resources::Get<Template>(path)->make(&game.canvas(), still);
  // The node might be gone after the frames, so it is held by a Ref and tested before it is
  // measured.
  Ref<Node> view = made;
  game.frame(2);
  if (view) measure(*view, path, fits);
  destroy(view);
  game.frame();
  return fits;
}

TEST(FitTest, FrenchIsNoNarrowerThanEnglish) {
  RealGame game;
  game.start();
  std::map<std::string, Fits> fits[2];
  for (int language : {0, 1}) {
    bool done = false;
    // Languages have the ids 1 and 2, while the array counts from 0: fits[0] is English, fits[1]
    // French.
    LocalizationLoader::ChangeLanguage(language + 1, [&] { done = true; });
    game.await([&] { return done; });
    for (const char* folder : {"modal", "items", "shared"})
      for (const std::string& file : Files::List(Files::App() / "resources" / folder))
        if (file.ends_with(".json")) {
          const std::string path = std::string(folder) + "/" + file.substr(0, file.size() - 5);
          fits[language][path] = fitsOf(game, path);
        }
  }
  for (const auto& [path, texts] : fits[1])
    for (const auto& [place, text] : texts) {
      const auto& english = fits[0][path][place];
      // French fails only when it is both small and clearly worse than English. With 0.65 against
      // 0.68 it passes, with 0.6 against 0.7 it does not.
      if (text.second < 0.7f && text.second < english.second - 0.05f)
        ADD_FAILURE() << place << ": " << text.second << " \"" << text.first << "\", English "
                      << english.second << " \"" << english.first << "\"";
    }
}
}  // namespace
