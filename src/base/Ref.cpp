#include "base/Ref.h"

#include <string>

// Made when somebody first refers to the object; most are never referred to.
Life& Object::life() {
  if (!_life) _life = new Life{_ended ? nullptr : this, 1};
  return *_life;
}

void Object::endLife() {
  _ended = true;
  if (!_life) return;
  _life->object = nullptr;
  if (_life->count.fetch_sub(1, std::memory_order_acq_rel) == 1) delete _life;
  _life = nullptr;
}

Hold::Hold(Object* object) {
  if (!object) return;
  _life = &object->life();
  _life->count.fetch_add(1, std::memory_order_relaxed);
}

// `type` is a function as the compiler writes it: "... [with T = Button]".
void throwDeadReference(const char* type) {
  std::string_view text = type;
  size_t from = text.find("T = ");
  throw DeadReference(
      "Reference to a " +
      std::string(text.substr(from + 4, text.find_first_of(";]", from) - from - 4)) +
      " that is gone or was never set");
}
