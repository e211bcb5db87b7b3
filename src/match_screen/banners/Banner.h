#pragma once
#include <string>

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/tween/Tween.h"

// The steps that the banners of a match have in common.
class Banner {
 public:
  template <class View>
  static Ref<View> Make(const std::string& path) {
    auto view = FactoryHelpers::create<View>(path);
    TransformExtensions::SetCanvasLayer(view->node(), CanvasManager::Layer::UI);
    return view;
  }

  static Sequence Sting();                     // of the running round; a banner's steps follow it
  static std::string WhoseTurn(int playerId);  // outside a match it is the player's
  static void ShowAmbiance(Node& ambiance);    // unless the server has switched it off
  static Tween PopIn(Node& part);              // it is gone until then
  static Tween PopOut(Node& part);
  // When the steps are through, the callback runs and the banner goes.
  static void Play(Node& banner, Sequence steps, std::function<void()> callback = {});
};
