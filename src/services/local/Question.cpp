/*
 * Puts questions to the player one at a time, or answers them from a prepared list without a
 * panel. Ask queues the question and schedules ShowNext, which takes a text from Answers if there
 * is one and otherwise opens a panel; answer() closes that panel and schedules ShowNext again. The
 * queue and _Shown are shared by all questions, so both ways have to keep them in step.
 */
#include "services/local/Question.h"

#include "base/Files.h"
#include "base/Log.h"
#include "core/assets/FactoryHelpers.h"
#include "data/binding/TieInDispatcher.h"
#include "data/texts/Localization.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Image.h"

void Question::describe(Class<Question>& c) { c.field("_picture", &Question::_picture); }

void Question::Ask(const std::string& text, std::vector<Choice> choices,
                   const std::string& picture) {
  if (!OffersTrials) std::erase_if(choices, [](const Choice& choice) { return choice.isTrial; });
  _Waiting->push_back({text, std::move(choices), picture});
  nextFrame(ShowNext);
}

// Runs what was chosen; the next question may come from there.
static void take(const Question::Choice& choice) {
  if (choice.chosen) choice.chosen();
}

void Question::ShowNext() {
  // Each Ask schedules a call, and those that find a panel open can simply return: answer()
  // schedules another.
  if (_Shown || _Waiting->empty()) return;
  // A copy, because the original leaves the queue below while its choices are still needed.
  Asked asked = _Waiting->front();
  if (!Answers->empty()) {
    std::string answer = Answers->front();
    Answers->pop_front();
    _Waiting->pop_front();
    // Before the choice runs, because the loop returns from the middle; each prepared answer
    // serves one question.
    nextFrame(ShowNext);
    for (const Choice& choice : asked.choices)
      if (choice.text == answer) return take(choice);
    return Log::Error("\"" + answer + "\" is no answer to: " + asked.text);
  }
  // The question stays at the front of the queue while its panel is open; answer() removes it.
  _Shown = true;
  auto panel = FactoryHelpers::create<Question>("services/question");
  Scene::Keep(panel->node());
  panel->show(asked);
}

void Question::show(const Asked& asked) {
  auto source = std::make_shared<TieInDataSource>(Map{{"text", asked.text}});
  auto picture = Texture::Decode(Files::Read(asked.picture).value_or(""));
  _picture->node().show(bool(picture));
  if (picture) _picture->setSprite(Sprite::Make(picture));
  // The panel has four places, numbered from 1. With two choices, "offered3" and "offered4" are
  // false and their texts empty.
  for (size_t i = 0; i < 4; ++i) {
    bool offered = i < asked.choices.size();
    Choice choice = offered ? asked.choices[i] : Choice();
    std::string number = std::to_string(i + 1);
    source->set("offered" + number, offered);
    source->set("choice" + number, offered ? localized(choice.text) : "");
    source->set("take" + number, Action(later(this, [this, choice] { answer(choice); })));
  }
  node().need<TieInDispatcher>().dispatch(source);
}

void Question::answer(const Choice& choice) {
  // A second tap would take the next question off the queue unasked.
  if (node().dying()) return;
  destroy(node());
  _Shown = false;
  _Waiting->pop_front();
  nextFrame(ShowNext);
  take(choice);
}
