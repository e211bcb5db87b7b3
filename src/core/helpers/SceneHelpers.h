#pragma once
#include <string>
#include <string_view>

#include "base/Ref.h"
#include "base/Vector.h"

class Camera;
class Node;

// Finding what is in the scene.
class SceneHelpers {
 public:
  // "@Root name/2/child": from a shown node down, by place or by name. "?/anchor/rest": anywhere,
  // the first anchor that has the rest. Anything else: a shown node by name.
  static Ref<Node> findByPath(std::string_view path);
  static bool isPatialPath(std::string_view path) { return path.starts_with("?/"); }
  static Ref<Node> findByPartialPath(std::string_view path);
  static std::string extractPartialFirstPath(std::string_view path);
  static std::string extractPartialRestPath(std::string_view path);
  // Or the first one found of a JSON list of names.
  static Ref<Node> FindByName(const std::string& name);

  static bool IsBigScreen();
  // The world point that `target` shows where `current` shows the given one, as if that lay at
  // depth 0.
  static Vector PositionCameraRelative(Vector position, const Camera& current, const Camera& target,
                                       bool atZero = true);
  // Where the interface's camera shows a place of the match's world, or of the club's board.
  static Vector OnCanvas(Vector place);
  static void SetLayerRecursively(Node& object, int layer);
  // Touches pass through it for so long, by default until what has just come there is seen: a
  // second tap on Skip is no claim.
  static void IgnoreTouches(Node& node, float seconds = 0.4f);
};
