#pragma once
#include <memory>

// Short vibrations under the finger.
class Haptics {
 public:
  enum class Type {
    Selection,
    Success,
    Warning,
    Failure,
    LightImpact,
    MediumImpact,
    HeavyImpact,
    None
  };

  static std::shared_ptr<Haptics> Local();
  virtual ~Haptics() = default;

  virtual void play(Type type) = 0;
};
