#pragma once
#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

class MonoTray;
class Text;

// All spells of one rarity.
class ModalSpellRarityInfo : public MonoModal {
  DESCRIBED(ModalSpellRarityInfo, MonoModal)
 public:
  static Ref<ModalSpellRarityInfo> Make(int rarity);

 private:
  Ref<Text> _title;
  Ref<MonoTray> _grid;
};

// An item that leads there. Its data names a "rarity"; it adds that one's "sprite".
class ChickletRarityCount : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletRarityCount, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapMe() { ModalSpellRarityInfo::Make(_rarity); }

 private:
  int _rarity = 0;
};
