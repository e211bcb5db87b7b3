#pragma once
#include <deque>

#include "core/lists/MonoTray.h"

// Fills a long list in blocks, each when the end of the list comes into view:
//
//   MonoTray::LazyFiller::Make(*tray)->clear().fillWith(rows).fill();
//
// It keeps itself alive for as long as something waits.
class MonoTray::LazyFiller : public Object, public std::enable_shared_from_this<LazyFiller> {
 public:
  Event<Node*> OnChickletRendered;  // for each item it makes

  static std::shared_ptr<LazyFiller> Make(MonoTray& tray, int blockSize = 30) {
    return std::make_shared<LazyFiller>(tray, blockSize);
  }
  LazyFiller(MonoTray& tray, int blockSize);

  LazyFiller& clear();  // the tray, before it is filled
  LazyFiller& usingChicklet(std::shared_ptr<Template> chickletTemplate);
  LazyFiller& addDataSource(Held<TieInDataSource> dataSource);
  template <class Sequence>
  LazyFiller& fillWith(const Sequence& sequence) {  // what MonoTray::fillWith takes
    for (auto& source : Sources(sequence)) addDataSource(std::move(source));
    return *this;
  }
  void fill();               // from the next frame on
  void addRemainingQueue();  // all at once

  bool queueEmpty() const { return _queueEmpty; }

 private:
  void addBlock();
  void addNext();
  void placeHolder();

  Ref<MonoTray> _tray;
  std::shared_ptr<Template> _template;
  std::deque<Held<TieInDataSource>> _dataSources;
  Ref<Node> _holder;  // the last child while data waits
  int _blockSize;
  bool _clear = false, _queueEmpty = false;
};
