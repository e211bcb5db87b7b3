#pragma once

// Not built yet.
class ChickletSpell {
 public:
  virtual ~ChickletSpell() = default;
  void refresh() {}
};
