#pragma once
#include <string>

class SpriteRenderer;

class SpriteSortingExtensions {
 public:
  // For all sprites on its node and the shown ones below.
  static void SetSortingRecursive(SpriteRenderer& sprite, const std::string& sortingLayer,
                                  int sortingOrder);
};
