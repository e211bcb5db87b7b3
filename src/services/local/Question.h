#pragma once
#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "base/Global.h"
#include "engine/scene/Component.h"

class Image;

// How the local versions learn what the outside world would decide: they ask the player, on one
// plain panel above everything. Questions that come meanwhile wait.
class Question : public Component {
  DESCRIBED(Question, Component)
 public:
  struct Choice {
    std::string text;  // in English, which is how tests name it; the player reads his language
    std::function<void()> chosen = {};
    bool isTrial = false;  // what goes wrong elsewhere, for whoever tries the game
  };
  // Up to four choices, and maybe a picture from a file. None of them is taken inside the call.
  static void Ask(const std::string& text, std::vector<Choice> choices,
                  const std::string& picture = "");

  static inline Global<bool> OffersTrials{true};

  // For tests: texts of the choices to take, without a panel.
  static inline Global<std::deque<std::string>> Answers;

 private:
  struct Asked {
    std::string text;
    std::vector<Choice> choices;
    std::string picture;
  };
  static void ShowNext();
  void show(const Asked& asked);
  void answer(const Choice& choice);

  static inline Global<std::deque<Asked>> _Waiting;  // the first one is shown
  static inline Global<bool> _Shown{false};

  Ref<Image> _picture;
};
