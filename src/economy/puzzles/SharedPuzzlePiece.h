#pragma once
#include <string>

#include "engine/scene/Node.h"

class Image;

// One piece. Its rectangle is that of the whole picture, and its pivot lies in the piece.
class SharedPuzzlePiece : public Component {
  DESCRIBED(SharedPuzzlePiece, Component)
 public:
  static Ref<SharedPuzzlePiece> Make(int collectionType, int index, Node& parent,
                                     float pictureSize);

  std::string coordinates() const;
  void turnOnParticle();
  void detachParticle();

 private:
  Ref<Image> _puzzle;
  Ref<Node> _particleSystem;
  int _index = 0;
};
