#pragma once
#include <functional>
#include <vector>

#include "base/Event.h"
#include "data/binding/TieInDataSource.h"
#include "engine/scene/Node.h"

class Group;
class LayoutGroup;
class Template;

using MonoTrayEvent = Event<Node*>;  // the item

// A list or grid of item views, which arranges them with the layout group on its node or below it.
// The first items that it ever gets rise to their places one after the other; later ones, and a
// list that is filled again, are simply there.
class MonoTray : public Component {
  DESCRIBED(MonoTray, Component)
 public:
  class LazyFiller;  // for long lists
  enum class PlacementType { Top, Center, Left };

  MonoTrayEvent OnAdd, OnRemove;
  Event<> OnChange;
  std::shared_ptr<Template> ChickletTemplateDefault;

  Node& chicklets() const;  // the parent of all items

  // A new item of the default template, with its data.
  Ref<Node> addDefaultChicklet(Held<TieInDataSource> datasource = {});
  // An item made elsewhere, at that place or at the end.
  void addChicklet(Node& c, int index = -1, bool sendEvents = true);
  // Moves the item to the lowest canvas layer, where it seems to stay. Who calls this animates or
  // destroys it.
  void remove(Node& c, bool sendEvents = true);
  static void Drop(Node& item);  // destroys it, and its tray, if any, closes up
  void clear();

  // One default item for each row, design row, data source or map of any sequence. Answers the
  // items.
  template <class Sequence>
  std::vector<Ref<Node>> fillWith(const Sequence& sequence) {
    std::vector<Ref<Node>> items;
    for (auto& source : Sources(sequence)) items.push_back(addDefaultChicklet(std::move(source)));
    return items;
  }
  // One hidden item per frame; then all are shown and added, and the callback runs.
  void fillWithAsync(List list, std::function<void()> callback);

  // Scrolls the list around the tray, one frame later. Without a callback when the item is gone by
  // then.
  void scrollToChicklet(Ref<Node> c, PlacementType placementType = PlacementType::Top,
                        std::function<void()> callback = {}, bool allowOverShoot = true,
                        float duration = 1);
  void scrollToChicklet(int index, PlacementType placementType = PlacementType::Top,
                        std::function<void()> callback = {}, bool allowOverShoot = true,
                        float duration = 1);

  bool filling() const { return _filling; }
  void setFilling(bool filling);  // shows the message for it
  void updateMessages();

  void create() override;
  void frame() override;

  template <class Sequence>
  static std::vector<Held<TieInDataSource>> Sources(const Sequence& sequence) {
    std::vector<Held<TieInDataSource>> sources;
    for (auto& each : sequence) sources.push_back(Source(each));
    return sources;
  }

 private:
  template <class Row>
  static Held<TieInDataSource> Source(const Held<Row>& row) {
    return std::make_shared<TieInDataSource>(row);
  }
  template <class Row>
  requires requires(Row& row) { row.shared_from_this(); }
  static Held<TieInDataSource> Source(Row& row) {
    return Source(Held<Row>(row.shared_from_this()));
  }
  static Held<TieInDataSource> Source(const Held<TieInDataSource>& source) { return source; }
  static Held<TieInDataSource> Source(const Map& map) {
    return std::make_shared<TieInDataSource>(map);
  }
  static Held<TieInDataSource> Source(const Value& value);

  class HolderUpdate;
  class ScrollToChicklet;
  struct Waiting;
  Ref<Node> makeChicklet(const std::shared_ptr<Template>& chickletTemplate,
                         Held<TieInDataSource> datasource);
  void added(Node& c, bool sendEvents);
  void arrive(Node& c);
  void changed();
  void fillNext(const std::shared_ptr<Waiting>& waiting);

  mutable Ref<LayoutGroup> _grid;
  Ref<Node> _emptyMessage, _loadingMessage;
  bool _filling = false;
  struct Arriving {
    Ref<Group> group;  // of its own, so that what else fades the item goes on
    double at;
  };
  std::vector<Arriving> _arriving;
  double _firstCame = -1;
  static void showArrival(const Arriving& item);
};
