// Draws one template into a picture. See tools/view.
#include <cstdio>
#include <string>
#include <string_view>

#include "base/Clock.h"
#include "base/Files.h"
#include "base/Json.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/MonoModal.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/draw/Window.h"
#include "engine/scene/App.h"
#include "engine/scene/Node.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/system/Screen.h"
#include "engine/text/Theme.h"
#include "engine/ui/Button.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/Image.h"
#include "engine/ui/Input.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Painter.h"
#include "engine/ui/Text.h"
#include "engine/ui/WindowEvents.h"

namespace {

// Filled by read() and left as it stands where an option is absent. The time in after is counted
// by the tool's own clock, not the wall: 0.6 becomes int(0.6 * 60) = 36 frames before the states
// are shown.
struct Options {
  std::string name, png = "view.png", data, background = "lake_light";
  int width = 1080, height = 1920, notch = 0;
  float after = 0.6f;
};

constexpr const char* usage =
    R"(view NAME [--png out.png] [--data sample.json] [--size 1080x2340]
          [--background COLOUR or PICTURE] [--notch PIXELS] [--after SECONDS]
view --gallery [...]                 the commonest parts of the kit in their states
The sample is what the view's data would say, and texts by path:
{"body": "Really?", "panel/title": "Hello"}
)";

// What is not understood, or "".
std::string read(int count, char** arguments, Options& options) {
  // A bare word names the view, and a later one replaces it. Past the first two branches every
  // option takes a value: ++i == count steps onto it, so the branches below read arguments[i], and
  // an option that ends the line is returned as not understood.
  for (int i = 1; i < count; ++i) {
    std::string name = arguments[i];
    if (name == "--gallery") {
      options.name = "gallery/components";
    } else if (!name.starts_with("--")) {
      options.name = name;
    } else if (++i == count) {
      return name;
    } else if (name == "--png") {
      options.png = arguments[i];
    } else if (name == "--data") {
      options.data = arguments[i];
    } else if (name == "--background") {
      options.background = arguments[i];
    } else if (name == "--notch") {
      options.notch = atoi(arguments[i]);
    } else if (name == "--after") {
      options.after = float(atof(arguments[i]));
    } else if (name != "--size" ||
               sscanf(arguments[i], "%dx%d", &options.width, &options.height) != 2) {
      // Reached by an unknown option and by a size without both numbers: "--size 1080x" fills only
      // the width, sscanf gives 1, and "--size 1080x" is returned.
      return name + " " + arguments[i];
    }
  }
  return options.name.empty() ? "no view is named" : "";
}

// Each frame moves the clock by a fixed sixtieth of a second, however long it takes to draw, so a
// slow machine gets as far into an animation as a fast one. Zero or less draws nothing.
void frames(int count) {
  for (; count > 0; --count) {
    Clock::App().advance(1.0f / 60);
    App::Frame();
  }
}

// The cameras and layers of the game, without its screens.
Node& makeCanvas(const Options& options) {
  Screen::SafeArea->height -= float(options.notch);
  Node& camera = Node::Make("camera");
  camera.setPosition({0, 0, -10});
  camera.add<Camera>().main = true;
  Node& canvas = Node::Make("Canvas");
  canvas.add<Canvas>();
  canvas.add<CanvasManager>();
  return canvas;
}

// A colour of the theme wins over a picture of the same name. The colour keeps the anchors in the
// corners and fills the canvas; the picture has both moved to the middle, to stand there in its
// own size.
void addBackground(Node& canvas, const std::string& what) {
  Node& node = Node::Make("background", &canvas);
  node.setAnchors({0, 0}, {1, 1});
  node.setSizeDelta({});
  auto& image = node.add<Image>();
  if (Theme::App().colours.count(what)) {
    image.setColour(Theme::App().colour(what));
    return;
  }
  image.setSprite(Resources::Get<Sprite>(what));
  node.setAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  image.toNativeSize();
}

// The sample is used twice: whole, for every dispatcher in the view, then key by key as paths to
// nodes. The texts come second, so they replace what the dispatch has just written there. A key
// that leads to no node is skipped, and a value without a text form empties the text.
void fill(Node& view, const std::string& file) {
  const std::string text = Files::Read(file).value_or("");
  auto sample = Json::Read(text);
  if (!sample) {
    fprintf(stderr, "%s is not JSON, %s\n", file.c_str(), Json::Problem(text).c_str());
    _Exit(1);
  }
  for (auto* dispatcher : view.allBelow<TieInDispatcher>())
    dispatcher->dispatch(std::make_shared<TieInDataSource>(sample->map()));
  for (auto [path, value] : sample->map())
    if (Node* node = view.find(path))
      if (auto* text = node->below<Text>()) text->setText(value.toText().value_or(""));
}

// Nodes called "pressed" are held by a finger, one called "focused" is written in, one called
// "selected" has a selection, drop-downs called "open" show their lists.
void showStates(Node& view) {
  // Each pressed button gets a finger of its own, from 1 up, so several can be held in one
  // picture. None is lifted again.
  int fingers = 0;
  for (auto* button : view.allBelow<Button>())
    if (button->node().name == "pressed") Input::Press(++fingers, button->node().toScreen());
  // A third of a second for the buttons to react before fields and lists change.
  frames(20);
  for (auto* field : view.allBelow<InputField>())
    if (field->node().name == "focused" || field->node().name == "selected") {
      field->focus();
      // With a text of size 11 this passes 2 and 5. The field has to be focused first.
      if (field->node().name == "selected") field->select(2, field->text().size() / 2);
    }
  for (auto* choice : view.allBelow<DropDown>())
    if (choice->node().name == "open") choice->open();
}

}  // namespace

int main(int count, char** arguments) {
  Options options;
  // The count is tested first, since without arguments arguments[1] is null and can't be compared.
  if (count == 1 || arguments[1] == std::string_view("--help")) return fputs(usage, stdout), 0;
  if (std::string wrong = read(count, arguments, options); !wrong.empty())
    return fprintf(stderr, "Not understood: %s\n\n%s", wrong.c_str(), usage), 1;
  Window window("View", options.width, options.height, true);
  WindowEvents::Fit(window);
  Painter::Open(window);

  for (auto player : {"shared/soundPlayer", "shared/musicPlayer"})
    Resources::Get<Template>(player)->make();

  auto view = Resources::Get<Template>(options.name);
  if (!view) return fprintf(stderr, "There is no template %s\n", options.name.c_str()), 1;
  // A template that brings its own canvas is shown as it is, so --background and --notch don't
  // touch it.
  bool element = view->prototype().isElement() && !view->prototype().get<Canvas>();
  if (element) addBackground(makeCanvas(options), options.background);
  Ref<Node> node = view->make();
  if (element) {
    using Layer = CanvasManager::Layer;
    TransformExtensions::SetCanvasLayer(*node, node->get<MonoModal>() ? Layer::Modal : Layer::UI);
  }
  // Before the first frame, so that the view never draws without its data.
  if (!options.data.empty()) fill(*node, options.data);

  frames(int(options.after * 60));
  if (node) showStates(*node);  // some views end by themselves
  // What showStates() did last, the selections and open lists, needs one more frame to get into
  // the picture.
  frames(1);
  if (!Files::Write(options.png, Painter::Picture()->toPng())) _Exit(1);
  printf("%s: %dx%d, %d draw calls\n", options.png.c_str(), options.width, options.height,
         Painter::Calls());
  // _Exit() runs no destructors and flushes no streams, so without this the line above could be
  // lost when the output goes to a pipe.
  fflush(nullptr);
  _Exit(0);
}
