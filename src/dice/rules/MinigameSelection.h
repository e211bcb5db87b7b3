#pragma once
#include <string>
#include <vector>

class Minigame;
class MinigameDie;
class SharedMinigameDie;

// The dice that the finger has passed over since it landed.
class MinigameSelection {
 public:
  explicit MinigameSelection(Minigame& m) : _m(m) {}

  void tryAddLetter(SharedMinigameDie& sharedDie);
  void clear();  // the finger is lifted: its word is judged
  bool checkLocation(const MinigameDie& die) const;

  const std::vector<MinigameDie*>& selection() const { return _selection; }
  MinigameDie* lastSelected() const { return _lastSelected; }  // also after clear()
  std::string word() const;

 private:
  Minigame& _m;
  std::vector<MinigameDie*> _selection;
  MinigameDie* _lastSelected = nullptr;
};
