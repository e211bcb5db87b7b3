/*
 * Fills a grid with the languages and reports the one that is tapped. make() builds a data source
 * for each language, the chicklet turns its "rec" flag into a state, and a tap goes to pick(),
 * which closes the dialog before it calls the callback. Closing without a choice takes the same
 * path with -1.
 */
#include "main_screen/settings/ModalLanguageSelect.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/lists/MonoTray.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/names/Class.h"

void ModalLanguageSelect::describe(Class<ModalLanguageSelect>& c) {
  c.field("_grid", &ModalLanguageSelect::_grid);
}

Ref<ModalLanguageSelect> ModalLanguageSelect::Make(std::function<void(int)> callback) {
  auto dialog = FactoryHelpers::create<ModalLanguageSelect>("modal/modalLanguageSelect");
  dialog->make(std::move(callback));
  return dialog;
}

void ModalLanguageSelect::make(std::function<void(int)> callback) {
  _callback = std::move(callback);
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
  const int recommended = LocalizationLoader::AutoDetectLanguage();
  auto add = [&](int id) {
    auto source = std::make_shared<TieInDataSource>(TypeSelect::Select("languages", id));
    source->set("rec", id == recommended).set("chosen", id == LocalizationLoader::MyLanguage());
    _grid->addDefaultChicklet(source);
  };
  // The recommended language goes in first, and the loop skips it so that it is not listed twice.
  add(recommended);
  for (TypeRow& language : TypeSelect::Select("languages"))
    if (language.id() != recommended && LocalizationLoader::ValidLanguage(language.id()))
      add(language.id());
}

// The base class closes it: close() here would pick none first.
void ModalLanguageSelect::pick(int id) {
  // A second tap while the dialog is closing would run the callback again.
  if (closing()) return;
  MonoModal::close();
  _callback(id);
}

void ChickletLanguageSelect::describe(Class<ChickletLanguageSelect>& c) {
  c.operation("tapMe", &ChickletLanguageSelect::tapMe).states<StateRecommended, StateOther>();
}

Held<TieInDataSource> ChickletLanguageSelect::process(Held<TieInDataSource> source) {
  toState(source->getBool("rec") ? StateClass::Of<StateRecommended>()
                                 : StateClass::Of<StateOther>());
  return source;
}

void ChickletLanguageSelect::tapMe() {
  // The chicklet keeps no link to its dialog but looks for it above its own node, so it works only
  // inside a ModalLanguageSelect.
  node().above<ModalLanguageSelect>()->pick(lastDataSource()->type()->id());
}
