/*
 * Declares a notice that takes a payout and a text; the static Make creates it and passes both on
 * to make.
 */
#pragma once
#include "data/Forward.h"
#include "engine/scene/Component.h"

// A notice with a payout.
class SharedToastML : public Component {
  DESCRIBED(SharedToastML, Component)
 public:
  static Ref<SharedToastML> Make(Held<OstrandML> ml, const std::string& text);
  void make(Held<OstrandML> ml, const std::string& text);
  void start() override;
};
