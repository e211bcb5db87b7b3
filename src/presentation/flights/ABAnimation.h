#pragma once
#include <functional>
#include <string>

#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"
#include "presentation/flights/ScreenPosition.h"

class Template;

// Shows where a gain goes: art flies from its source to a receiver, alone or in a burst of copies.
//
//   ABAnimation::Burst_Sprite(Sequence(), ABAnimation::Anim_ArcUp, "icons/currency/coin",
//                             claimButton, "coinCounter", 7, 1.5f, 0.1f, landed);
class ABAnimation {
 public:
  // Adds one flight to the end of a sequence. Both places are read at once: a receiver that moves
  // is not followed.
  using Path = Sequence (*)(Sequence s, Ref<Node> art, const ScreenPosition& to, float duration);
  static Sequence Anim_ArcUp(Sequence s, Ref<Node> art, const ScreenPosition& to, float duration);
  static Sequence Anim_ArcDown(Sequence s, Ref<Node> art, const ScreenPosition& to, float duration);
  static Sequence Anim_PopFly(Sequence s, Ref<Node> art, const ScreenPosition& to, float duration);
  static Sequence Anim_PopFly3D(Sequence s, Ref<Node> art, const ScreenPosition& to,
                                float duration);
  static Sequence Anim_PopFly3D_Mild(Sequence s, Ref<Node> art, const ScreenPosition& to,
                                     float duration);
  static Sequence Anim_LiftMovePlace(Sequence s, Ref<Node> art, const ScreenPosition& to,
                                     float duration);
  static Sequence Anim_SlideFade(Sequence s, Ref<Node> art, const ScreenPosition& to,
                                 float duration);
  static Sequence Anim_BurstSuck(Sequence s, Ref<Node> art, const ScreenPosition& to,
                                 float duration);
  static Sequence Anim_SimpleMove(Sequence s, Ref<Node> art, const ScreenPosition& to,
                                  float duration);
  static Sequence Anim_TossUp(Sequence s, Ref<Node> art, const ScreenPosition& to, float duration);
  static Sequence Anim_CurveUp(Sequence s, Ref<Node> art, const ScreenPosition& to, float duration);
  static Sequence Anim_TossArcUp(Sequence s, Ref<Node> art, const ScreenPosition& to,
                                 float duration);
  // Takes 1.3 times as long as it is told.
  static Sequence Anim_FountainFly3D(Sequence s, Ref<Node> art, const ScreenPosition& to,
                                     float duration);

  // Joins `amount` copies to the sequence, each hidden until it starts, `interval` seconds after
  // the one before. However many there are, all have landed within LongestBurst: they fly the
  // faster. What is joined afterwards starts with the first one, what is appended waits for all. A
  // landed copy goes to `onDestroy`, which then owns it; without one it is destroyed.
  static constexpr float LongestInterval = 0.1f, LongestBurst = 2;
  using Maker = std::function<Ref<Node>()>;
  using Landed = std::function<void(Ref<Node> art)>;
  static Sequence Burst(Sequence s, Path path, const Maker& maker, const ScreenPosition& from,
                        const ScreenPosition& to, int amount, float duration, float interval,
                        Landed onDestroy = {});
  static Sequence Burst_Sprite(Sequence s, Path path, const std::string& sprite,
                               const ScreenPosition& from, const ScreenPosition& to, int amount,
                               float duration, float interval, Landed onDestroy = {});
  static Sequence Burst_Model(Sequence s, Path path, const std::string& model,
                              const ScreenPosition& from, const ScreenPosition& to, int amount,
                              float duration, float interval, Landed onDestroy = {});

  // Hides it there. The answer begins with showing it.
  static Sequence SetUpArt(Ref<Node> art, const ScreenPosition& from);
  static Ref<Node> SpriteMaker(const std::string& sprite);  // an image on the topmost layer
  static Ref<Node> ModelMaker(const std::string& model);    // a view

  // Nodes by name, so that one view can fly what another one showed. They stay through scene loads;
  // one that is gone reads as none.
  static void PRegister(const std::string& name, Ref<Node> node);
  static Ref<Node> PGet(const std::string& name);
  static bool PExists(const std::string& name);
  static Ref<Node> PGetOrCreate(const std::string& name, const Template& art);
  static void PDeregister(const std::string& name);  // the node stays
  static void PDestroy(const std::string& name);
};
