#pragma once
#include <functional>

#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

class MonoTray;

// The languages to choose from, that of the device first.
class ModalLanguageSelect : public MonoModal {
  DESCRIBED(ModalLanguageSelect, MonoModal)
 public:
  // The id is -1 when it is closed without a choice.
  static Ref<ModalLanguageSelect> Make(std::function<void(int id)> callback);
  void make(std::function<void(int id)> callback);

  void pick(int id);
  void close() override { pick(-1); }

 private:
  Ref<MonoTray> _grid;
  std::function<void(int)> _callback;
};

// One row of "languages", with "rec" for the recommended one and "chosen" for the player's own.
class ChickletLanguageSelect : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletLanguageSelect, MonoChicklet)
 public:
  class StateRecommended : public MonoState {};
  class StateOther : public MonoState {};

  Held<TieInDataSource> process(Held<TieInDataSource> source) override;
  void tapMe();
};
