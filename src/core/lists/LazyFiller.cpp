/*
 * Turns queued data sources into tray items, a block at a time. fill() makes the first block a
 * frame later, and from then on a holder node at the end of the list asks for the next block
 * whenever it is on the screen. When the queue runs dry the holder is destroyed.
 */
#include "core/lists/LazyFiller.h"

#include "core/lists/HolderUpdate.h"
#include "engine/scene/App.h"
#include "engine/scene/Template.h"

MonoTray::LazyFiller::LazyFiller(MonoTray& tray, int blockSize)
    : _tray(tray), _template(tray.ChickletTemplateDefault), _blockSize(blockSize) {}

MonoTray::LazyFiller& MonoTray::LazyFiller::clear() {
  _clear = true;
  return *this;
}
MonoTray::LazyFiller& MonoTray::LazyFiller::usingChicklet(
    std::shared_ptr<Template> chickletTemplate) {
  _template = std::move(chickletTemplate);
  return *this;
}
MonoTray::LazyFiller& MonoTray::LazyFiller::addDataSource(Held<TieInDataSource> dataSource) {
  _dataSources.push_back(std::move(dataSource));
  return *this;
}

void MonoTray::LazyFiller::fill() {
  _tray->setFilling(true);
  if (_clear) _tray->clear();
  // The captured pointer keeps the filler alive until then, but not the tray, so that is checked
  // again.
  nextFrame([self = shared_from_this()] {
    if (!self->_tray) return;
    self->addBlock();
    self->_tray->setFilling(false);
  });
}

void MonoTray::LazyFiller::addBlock() {
  // With 70 sources and blocks of 30, three calls make 30, 30 and 10 items.
  for (int i = 0; i < _blockSize && !_dataSources.empty(); ++i) addNext();
  placeHolder();
}

void MonoTray::LazyFiller::addRemainingQueue() {
  while (!_dataSources.empty()) addNext();
  placeHolder();
  _queueEmpty = true;
}

void MonoTray::LazyFiller::addNext() {
  auto source = std::move(_dataSources.front());
  _dataSources.pop_front();
  Ref<Node> item = _tray->makeChicklet(_template, std::move(source));
  OnChickletRendered(item.get());
}

void MonoTray::LazyFiller::placeHolder() {
  if (_dataSources.empty()) {
    destroy(_holder);
    _holder = nullptr;
    return;
  }
  if (!_holder) {
    _holder = Node::Make("holder");
    _holder->add<HolderUpdate>().callback = [self = shared_from_this()] { self->addBlock(); };
    _tray->addChicklet(*_holder);
  }
  // The new items came in behind the holder, so it has to move to the end again.
  _holder->toLast();
}
