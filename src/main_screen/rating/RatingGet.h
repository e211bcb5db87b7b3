#pragma once
#include <functional>

#include "engine/scene/Component.h"

// Asks the player now and then whether the game deserves a rating in the store.
class RatingGet : public Component {
  DESCRIBED(RatingGet, Component)
 public:
  // Decides whether it is time. The callback runs when the dialog has closed, or at once without
  // one.
  void run(std::function<void()> callback);
  static bool platformAcceptsRatings();

 private:
  bool isDue() const;

  int _doNotPopupWithingSecondsOfLaunch = 300;
};
