#pragma once
#include <memory>
#include <string>
#include <vector>

#include "base/Global.h"
#include "engine/scene/Component.h"

class Texture;
struct Sprite;

// Reads what a screen will need later, one thing in each frame, so that no turn and no change of
// panel stutters.
class Preloader : public Component {
  DESCRIBED(Preloader, Component)
 public:
  void start() override;
  void frame() override;

 private:
  void readPicture(const std::shared_ptr<Sprite>& sprite);
  void readPictures(const Node& node);

  std::vector<std::string> _templates;       // with their pictures
  std::vector<std::string> _pictureColumns;  // of design tables: "spells.sprite"
  std::vector<std::string> _pictures, _sounds;
  // On workers; each then goes to the graphics card, also from a screen that has gone meanwhile.
  static inline Global<std::vector<std::shared_ptr<Texture>>> _decoding;
};
