#pragma once
#include <memory>
#include <string>
#include <vector>

#include "base/Global.h"
#include "engine/scene/Component.h"

class Texture;
struct Sprite;

// Reads what a screen will need later, one thing in each frame, so that no turn and no change of
// panel stutters. It reads no picture that would push out another one before it is needed.
class Preloader : public Component {
  DESCRIBED(Preloader, Component)
 public:
  void start() override;
  void frame() override;

 private:
  void collect(const std::shared_ptr<Sprite>& sprite);
  void collect(const Node& view);
  void readNext();

  std::vector<std::string> _templates;       // with their pictures
  std::vector<std::string> _pictureColumns;  // of design tables: "spells.sprite"
  std::vector<std::string> _pictures, _sounds;
  std::vector<std::shared_ptr<Texture>> _textures;  // each once
  size_t _next = 0;                                 // of them
  std::vector<std::shared_ptr<Texture>> _ahead;     // those that were read
  float _opening = 30;                              // seconds left in which they have to stay
  uint64_t _since = 0;                              // the frame in which it began
  // On a worker; it then goes to the graphics card, also from a screen that has gone meanwhile.
  static inline Global<std::shared_ptr<Texture>> _Reading;
};
