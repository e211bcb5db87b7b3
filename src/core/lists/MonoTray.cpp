/*
 * Makes items from a template, gives them their data and places them below the layout group.
 * makeChicklet() and addChicklet() both end in added(), which starts the arrival, sends the events
 * and tells the item. frame() then moves the arriving items until their time is over. remove() and
 * clear() report through changed(), which refreshes the messages a frame later.
 */
#include "core/lists/MonoTray.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Log.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/SceneHelpers.h"
#include "core/lists/MonoChicklet.h"
#include "core/lists/ScrollToChicklet.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/scene/Template.h"
#include "engine/text/Theme.h"
#include "engine/tween/Ease.h"
#include "engine/ui/Group.h"
#include "engine/ui/Scroll.h"

static constexpr float scrollSensitivity = 25;  // units of the list for each step of the wheel
// The first rise one after the other. What else a tall screen shows comes with the last of them,
// and what lies further down is there at once.
static constexpr size_t itemsInTurn = 8, itemsThatArrive = 20;
static constexpr float arrivalGap = 0.03f, arrivalSeconds = 0.2f, arrivalRise = 24;

void MonoTray::describe(Class<MonoTray>& c) {
  c.event("OnAdd", &MonoTray::OnAdd)
      .event("OnRemove", &MonoTray::OnRemove)
      .event("OnChange", &MonoTray::OnChange);
  c.field("ChickletTemplateDefault", &MonoTray::ChickletTemplateDefault);
  c.field("_emptyMessage", &MonoTray::_emptyMessage)
      .field("_loadingMessage", &MonoTray::_loadingMessage);
  c.operation("clear", &MonoTray::clear);
}

void MonoTray::create() {
  chicklets();
  if (auto* scroll = node().above<Scroll>()) scroll->sensitivity = scrollSensitivity;
  updateMessages();
}

Node& MonoTray::chicklets() const {
  // Looked up on first use and kept, hence the mutable field. There must be a layout group, since
  // the result is used without a check.
  if (!_grid) _grid = node().below<LayoutGroup>();
  return _grid->node();
}

// --- Messages ---

void MonoTray::setFilling(bool filling) {
  _filling = filling;
  updateMessages();
}

void MonoTray::updateMessages() {
  if (_loadingMessage) _loadingMessage->show(_filling);
  // While the tray is filling it may still have no items, so the empty message waits until that is
  // over.
  if (_emptyMessage) _emptyMessage->show(!_filling && chicklets().count() == 0);
}

// --- Items ---

static Ref<Node> makeItem(const std::shared_ptr<Template>& itemTemplate, Node* parent,
                          Held<TieInDataSource> data) {
  if (!itemTemplate) throw std::runtime_error("A list has no template for its items");
  Ref<Node> made = itemTemplate->make(parent);
  auto* dispatcher = made->get<TieInDispatcher>();
  // Data that finds no dispatcher is dropped with a warning; the item itself is still made.
  if (dispatcher && data)
    dispatcher->dispatch(std::move(data));
  else if (data)
    Log::Warning(made->path() + " has no TieInDispatcher for its data");
  if (!made->isElement()) Log::Warning(made->path() + " has no \"rect\" for its place in the list");
  return made;
}

Ref<Node> MonoTray::addDefaultChicklet(Held<TieInDataSource> datasource) {
  return makeChicklet(ChickletTemplateDefault, std::move(datasource));
}

Ref<Node> MonoTray::makeChicklet(const std::shared_ptr<Template>& chickletTemplate,
                                 Held<TieInDataSource> datasource) {
  Ref<Node> made = makeItem(chickletTemplate, &chicklets(), std::move(datasource));
  added(*made, true);
  return made;
}

void MonoTray::addChicklet(Node& c, int index, bool sendEvents) {
  // A dying tray destroys the item instead of taking it, so the caller can't count on it
  // afterwards.
  if (node().dying()) return destroy(c);
  c.setParent(&chicklets());
  if (index != -1) c.setIndex(size_t(index));
  added(c, sendEvents);
}

void MonoTray::added(Node& c, bool sendEvents) {
  arrive(c);
  // Without events neither the listeners nor the messages learn of the item, but it still arrives
  // and is still told.
  if (sendEvents) {
    OnAdd(&c);
    OnChange();
    updateMessages();
  }
  if (auto* chicklet = c.get<MonoChicklet>()) chicklet->wasAddedToTray();
}

// --- Arrival ---

// Each has its moment, counted from the first of all: a list that is filled again meanwhile goes on
// where it was.
void MonoTray::arrive(Node& c) {
  const double now = Clock::App().now;
  if (_firstCame < 0) _firstCame = now;
  // The item is a child already, so this is the last place, even when it was inserted further up.
  const size_t place = chicklets().count() - 1;
  // Places 0 to 7 start 0.03 seconds apart, the last of them at 0.21; places 8 to 19 share that
  // start.
  const double at = _firstCame + arrivalGap * float(std::min(place, itemsInTurn - 1));
  // An item whose moment has passed gets no group: in a list refilled a second after the first
  // item came, even place 0 is simply there.
  if (place >= itemsThatArrive || now >= at + arrivalSeconds) return;
  _arriving.push_back({&c.add<Group>(), at});
  // Applied at once, or the item could be seen in its final place before the next frame() moves it
  // back.
  showArrival(_arriving.back());
}

void MonoTray::showArrival(const Arriving& item) {
  const float share = std::clamp(float(Clock::App().now - item.at) / arrivalSeconds, 0.0f, 1.0f);
  // The part of the way still to go: at 1 the item is transparent and 24 units off its place, at 0
  // it is opaque and there.
  const float left = 1 - eased(Ease::OutQuad, share);
  item.group->alpha = 1 - left;
  item.group->shift = {0, -arrivalRise * left};
}

void MonoTray::frame() {
  std::erase_if(_arriving, [](const Arriving& item) {
    // The group is gone when its item was destroyed on the way, and then the entry goes too.
    if (!item.group) return true;
    showArrival(item);
    const bool arrived = Clock::App().now >= item.at + arrivalSeconds;
    if (arrived) destroy(item.group);
    return arrived;
  });
}

void MonoTray::remove(Node& c, bool sendEvents) {
  TransformExtensions::SetCanvasLayer(c, CanvasManager::Layer::BottomMost, true);
  // The second half of a double click is not meant for the item that moves up.
  SceneHelpers::IgnoreTouches(chicklets(), Theme::App().time("pop_in"));
  if (!sendEvents) return;
  // The item is still a child of the tray here, so listeners that count the items count it as
  // well.
  OnRemove(&c);
  changed();
}

void MonoTray::Drop(Node& item) {
  // The tray is told first, while the item can still be found below it.
  if (auto* tray = item.above<MonoTray>()) tray->remove(item);
  destroy(item);
}

void MonoTray::clear() {
  for (Node* item : chicklets().children()) destroy(item);
  // Detached as well, so that items added right after this are not counted behind the old ones.
  chicklets().detachChildren();
  changed();
}

void MonoTray::changed() {
  OnChange();
  // By then an item that was destroyed right after remove() no longer counts, and the empty
  // message can appear.
  nextFrame(later(this, [this] { updateMessages(); }));
}

// --- Filling ---

Held<TieInDataSource> MonoTray::Source(const Value& value) {
  // A value that no source can be made over still gets its item, with an empty source.
  auto source = TieInDataSource::Over(value);
  return source ? source : std::make_shared<TieInDataSource>();
}

// Items that wait to be shown together. Those that no tray has taken go with it.
struct MonoTray::Waiting {
  List list;
  std::function<void()> callback;
  std::vector<Ref<Node>> items;
  ~Waiting() {
    for (const auto& item : items) destroy(item);
  }
};

void MonoTray::fillWithAsync(List list, std::function<void()> callback) {
  fillNext(std::make_shared<Waiting>(std::move(list), std::move(callback)));
}

void MonoTray::fillNext(const std::shared_ptr<Waiting>& waiting) {
  // The number of items made is also the index of the next row. With three rows, calls one to
  // three make an item each, a frame apart, and the fourth shows them all; an empty list gets to
  // the callback in the first call.
  if (waiting->items.size() < waiting->list.size()) {
    Ref<Node> item =
        makeItem(ChickletTemplateDefault, nullptr, Source(waiting->list[waiting->items.size()]));
    item->hide();
    waiting->items.push_back(item);
    return nextFrame(later(this, [this, waiting] { fillNext(waiting); }));
  }
  // The exchange empties the list first, because the destructor of Waiting destroys what is still
  // in it.
  for (const Ref<Node>& item : std::exchange(waiting->items, {})) {
    item->setParent(&chicklets());
    item->show();
  }
  if (waiting->callback) waiting->callback();
}

// --- Scrolling ---

void MonoTray::scrollToChicklet(Ref<Node> c, PlacementType placementType,
                                std::function<void()> callback, bool, float duration) {
  // Needs only the item and not the tray; a frame has passed, so the item is checked again.
  nextFrame([=] {
    if (c && !c->dying()) c->add<ScrollToChicklet>().scroll(placementType, callback, duration);
  });
}

void MonoTray::scrollToChicklet(int index, PlacementType placementType,
                                std::function<void()> callback, bool, float duration) {
  nextFrame(later(this, [=, this] {
    // Looked up only now, so the index counts the items as they stand a frame after the call.
    Node* item = chicklets().child(size_t(index));
    if (item) item->add<ScrollToChicklet>().scroll(placementType, callback, duration);
  }));
}
