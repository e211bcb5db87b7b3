/*
 * Draws a frame in two steps: it walks the shown scene trees once and collects items, then draws
 * them for each enabled camera. Items lie in sheets, the first for the world and one more for each
 * canvas given to begin(). visit() carries alpha, shift, crop and sheet down the tree and restores
 * them, so that nothing reaches a sibling. Canvases follow the world of their camera, and those
 * without a camera come last. Items only point to their geometry or mesh, which must last until
 * Frame() ends.
 */
#include "engine/ui/Painter.h"

#include <algorithm>
#include <cmath>

#include "engine/draw/Renderer.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/draw/Window.h"
#include "engine/scene/Scene.h"
#include "engine/system/Screen.h"
#include "engine/text/GlyphAtlas.h"
#include "engine/text/Theme.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Group.h"

// Either a geometry or a mesh with its materials.
struct Painter::Item {
  const Geometry* geometry = nullptr;
  const Mesh* mesh = nullptr;
  const std::vector<Material>* materials = nullptr;
  Matrix place;
  Colour tint;
  int crop = -1;

  // In the world alone.
  int renderLayer = 0, sortingLayer = 0, order = 0;
  Vector sortedAt;
  float distance = 0;
  bool solid() const {
    // One see-through material is enough to send the whole mesh among the sorted items. A geometry
    // is never solid.
    return mesh && tint.a >= 1 &&
           std::all_of(materials->begin(), materials->end(),
                       [](const Material& m) { return m.colour.a >= 1; });
  }
};

// What one canvas shows, or the world.
struct Painter::Sheet {
  const Canvas* canvas = nullptr;
  const Camera* camera = nullptr;
  std::vector<Item> items;
};

struct Painter::Sheets {
  std::vector<Sheet> all;  // kept from frame to frame, since their room is
  size_t count = 0;
  std::vector<Renderer::Crop> crops;
  std::vector<const Item*> sorted;

  Sheet& next(const Canvas* canvas, const Camera* camera) {
    // A sheet of an earlier frame is used again, and clear() keeps the room of its items. The
    // reference holds only until the next call, as the list may grow.
    if (count == all.size()) all.emplace_back();
    Sheet& sheet = all[count++];
    sheet.canvas = canvas;
    sheet.camera = camera;
    sheet.items.clear();
    return sheet;
  }
  void draw(Renderer& renderer, const Item& item) const;
  void drawWorld(Renderer& renderer, const Camera& camera);
  void drawCanvases(Renderer& renderer, const Camera* camera);
};

namespace {
struct Target {
  explicit Target(Window& window) : window(window) {}
  Window& window;
  Renderer renderer;
};
}  // namespace
static std::unique_ptr<Target> target;

// The country goes on beside a scene that is narrower than its window: mirrored on the left, and in
// a very wide window once more on both sides. The scene throws a soft shadow on it.
static void drawMargins() {
  constexpr int shades = 16;
  const auto margin = float(target->window.margin()), scene = float(target->window.width());
  const auto high = float(target->window.height()), whole = scene + 2 * margin;
  const Colour dark = Theme::App().colour("deep");
  Geometry land;
  if (const auto beside = Sprite::Find("beside")) {
    const float wide = high * beside->size.x / beside->size.y;
    // Counts outward from the edge of the scene. Every second image has a negative width and so
    // meets the one before it: with a width of 200 and a margin of 350 they run from 0 to 200 and
    // from 400 back to 200.
    for (int i = 0; float(i) * wide < margin; ++i) {
      const bool mirrored = i % 2;
      land.image(*beside, {float(i + mirrored) * wide, 0, mirrored ? -wide : wide, high});
    }
  }
  // All strips start at the edge of the scene, so sixteen lie over one another there and a single
  // one at the far end, which is 16 away at a height of 800.
  for (int i = 1; i <= shades; ++i)
    land.rectangle({0, 0, high * 0.02f * float(i) / shades, high}, dark.withAlpha(0.06f));

  Renderer& renderer = target->renderer;
  renderer.begin(int(whole), int(high), dark);
  renderer.draw(land, Matrix::Translation({margin + scene, 0}));
  // The scale of -1 lets the same geometry run outward to the left.
  renderer.draw(land, Matrix::Translation({margin, 0}) * Matrix::Scale({-1, 1, 1}));
  renderer.end();
}

void Painter::Open(Window& window) {
  target = std::make_unique<Target>(window);
  window.drawsMargins = drawMargins;
}

void Painter::Close() {
  // The window could otherwise still call drawMargins, which needs the target.
  if (target) target->window.drawsMargins = {};
  target = nullptr;
}
int Painter::Calls() { return target ? target->renderer.calls() : 0; }

// --- Collecting ---

void Painter::visit(Node& node) {
  if (node.dying() || node.scale().x == 0 || node.scale().y == 0) return;
  const State above = _state;
  // First, since a group fades all that its own node draws, too.
  const Group::Effect group = Group::On(node, {_state.alpha});
  _state.alpha = group.alpha;
  if (group.shift != Vector()) _state.sunk += node.directionToWorld(group.shift);
  // Likewise a canvas holds all of them, also one that was added later.
  for (Component* part : node.components())
    if (part->enabled && &part->info() == &Canvas::Info()) part->draw(*this);
  for (Component* part : node.components()) {
    if (!part->enabled || &part->info() == &Canvas::Info()) continue;
    // add() and sink() read from here who is drawing.
    _node = &node;
    _part = part;
    part->draw(*this);
  }
  for (Node* child : node.children())
    if (child->ownShown()) visit(*child);
  _state = above;
}

// None when it cannot be seen.
Painter::Item* Painter::add(const Matrix& place, Colour tint) {
  tint.a *= _state.alpha;
  if (tint.a <= 0) return nullptr;
  // Looked up by number, since a new canvas may move the list of sheets. The pointer returned
  // holds only until the next item is added.
  Item& item = _sheets.all[_state.sheet].items.emplace_back();
  item.place = place;
  // These three hold the translation of the matrix; the shift is already in world directions.
  item.place.m[12] += _state.sunk.x;
  item.place.m[13] += _state.sunk.y;
  item.place.m[14] += _state.sunk.z;
  item.tint = tint;
  item.crop = _state.crop;
  if (!inWorld()) return &item;
  item.renderLayer = _node->layer();
  // What is drawn under a stack takes its position, layer and order, so it compares equal and the
  // stable sort keeps it in tree order.
  item.sortedAt = _state.stack ? _state.stack->node().worldPosition() : item.place.position();
  if (auto* graphic = _state.stack ? _state.stack : dynamic_cast<const Graphic*>(_part)) {
    item.sortingLayer = graphic->layerPlace();
    item.order = graphic->order;
  }
  return &item;
}

void Painter::draw(const Geometry& geometry, const Matrix& place, Colour tint) {
  if (Item* item = geometry.empty() ? nullptr : add(place, tint)) item->geometry = &geometry;
}

void Painter::draw(const Mesh& mesh, const Matrix& place, const std::vector<Material>& materials) {
  // The colours come from the materials; of this tint only the alpha is drawn, which carries that
  // of the groups.
  Item* item = add(place, {});
  if (!item) return;
  item->mesh = &mesh;
  item->materials = &materials;
}

bool Painter::inWorld() const { return _state.sheet == 0; }
void Painter::sink(Vector by) { _state.sunk += _node->directionToWorld(by); }

void Painter::crop(const Node& element, const Soft& soft) {
  // The crop is an upright box around the corners, so a turned element leaves more than its own
  // outline visible.
  Vector low{1e9f, 1e9f}, high{-1e9f, -1e9f};
  for (Vector corner : element.corners()) {
    Vector at = element.toScreen(corner + _state.sunk) * Screen::Scale;
    low = {std::min(low.x, at.x), std::min(low.y, at.y)};
    high = {std::max(high.x, at.x), std::max(high.y, at.y)};
  }
  Renderer::Crop crop{{low.x, low.y, high.x - low.x, high.y - low.y}};
  // An element 200 high that covers 400 pixels has 2 for each unit, so a soft edge of 10 fades
  // over 20 pixels. The 1 keeps a height of 0 from dividing by zero.
  const float pixels = crop.area.height / std::max(1.0f, element.height());  // for each unit
  if (soft.top > 0) crop.top = {high.y, soft.top * pixels};
  if (soft.bottom > 0) crop.bottom = {low.y, soft.bottom * pixels};
  if (soft.left > 0) crop.left = {low.x, soft.left * pixels};
  if (soft.right > 0) crop.right = {high.x, soft.right * pixels};
  // Narrowed by the outer crop here, so that an item needs just one number.
  if (_state.crop >= 0) crop = crop.within(_sheets.crops[size_t(_state.crop)]);
  _state.crop = int(_sheets.crops.size());
  _sheets.crops.push_back(crop);
}

void Painter::begin(const Canvas& canvas) {
  // Read before next(), which counts the new sheet.
  _state.sheet = _sheets.count;
  _sheets.next(&canvas, canvas.drawnBy());
}

// --- Drawing ---

void Painter::Sheets::draw(Renderer& renderer, const Item& item) const {
  if (item.crop >= 0)
    renderer.crop(crops[size_t(item.crop)]);
  else
    renderer.uncrop();
  if (item.geometry)
    renderer.draw(*item.geometry, item.place, item.tint);
  else
    renderer.draw(*item.mesh, item.place, *item.materials, item.tint.a);
}

void Painter::Sheets::drawWorld(Renderer& renderer, const Camera& camera) {
  renderer.camera(camera.toClip());
  renderer.depth(Renderer::Depth::Within);
  const Matrix view = camera.toView();
  sorted.clear();
  for (Item& item : all[0].items) {
    // One bit for each layer: a value of 5 lets through layers 0 and 2.
    if (!(camera.layers >> item.renderLayer & 1)) continue;
    if (item.solid()) {
      draw(renderer, item);
      continue;
    }
    // What lies in one plane stays in tree order.
    item.distance = std::round(view.point(item.sortedAt).z * 1000);
    sorted.push_back(&item);
  }
  std::stable_sort(sorted.begin(), sorted.end(), [](const Item* a, const Item* b) {
    if (a->sortingLayer != b->sortingLayer) return a->sortingLayer < b->sortingLayer;
    if (a->order != b->order) return a->order < b->order;
    // The greatest depth first, so that nearer items are drawn over it.
    return a->distance > b->distance;
  });
  for (const Item* item : sorted) draw(renderer, *item);
}

// Those in the world first, like everything there.
void Painter::Sheets::drawCanvases(Renderer& renderer, const Camera* camera) {
  std::vector<const Sheet*> sheets;
  // From 1, since sheet 0 is the world: its camera is null as well, and it has no canvas to
  // compare.
  for (size_t i = 1; i < count; ++i)
    if (all[i].camera == camera) sheets.push_back(&all[i]);
  auto isBefore = [](const Sheet* a, const Sheet* b) { return a->canvas->before(*b->canvas); };
  std::ranges::sort(sheets, isBefore);
  renderer.depth(Renderer::Depth::Over);
  for (const Sheet* sheet : sheets)
    for (const Item& item : sheet->items) draw(renderer, item);
}

void Painter::Frame() {
  if (!target || target->window.minimised()) return;
  static Sheets& sheets = *new Sheets;
  sheets.count = 0;
  sheets.crops.clear();
  // Must be the first sheet, as inWorld() and drawWorld() take number 0 for the world.
  sheets.next(nullptr, nullptr);
  GlyphAtlas::App().frame();
  Texture::SetScreenDensity(Screen::Scale);
  Painter painter(sheets);
  for (Node* root : Scene::Roots())
    if (root->shown()) painter.visit(*root);

  Renderer& renderer = target->renderer;
  renderer.begin(target->window.width(), target->window.height(), Theme::App().colour("deep"));
  for (const Camera* camera : Camera::Shown()) {
    if (!camera->enabled) continue;
    sheets.drawWorld(renderer, *camera);
    sheets.drawCanvases(renderer, camera);
  }
  renderer.camera(Matrix::Orthographic(0, Screen::Width, 0, Screen::Height, -1000, 1000));
  sheets.drawCanvases(renderer, nullptr);
  renderer.uncrop();
  renderer.end();
  Texture::Trim();
}

std::shared_ptr<Texture> Painter::Picture() {
  if (!target) return nullptr;
  // Drawn twice: the first frame asks for its textures and glyphs, the two calls after it bring
  // those to an end, and the second frame shows them.
  Frame();
  Texture::Finish();
  GlyphAtlas::App().finish();
  Frame();
  return target->window.picture();
}

std::shared_ptr<Texture> Painter::Still() {
  if (!target) return nullptr;
  Frame();
  return Texture::Drawn(target->window.width(), target->window.height());
}
