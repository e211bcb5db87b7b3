#pragma once
#include <memory>

#include "base/Value.h"

template <class T>
struct Convert;

namespace Tarnwell::Ostrand {
class OstrandRowSet;
class TypeTable;
}  // namespace Tarnwell::Ostrand

template <class T>
constexpr bool hasRows = std::is_same_v<T, Tarnwell::Ostrand::OstrandRowSet> ||
                         std::is_same_v<T, Tarnwell::Ostrand::TypeTable>;

// Shared ownership of a row, a table, an expression. Using it while it is none throws, so that data
// which the server left out ends one step and never the app.
template <class T>
class Held : public std::shared_ptr<T> {
 public:
  using std::shared_ptr<T>::shared_ptr;
  Held() = default;
  Held(std::shared_ptr<T> other) : std::shared_ptr<T>(std::move(other)) {}

  T* operator->() const { return &**this; }
  T& operator*() const& {
    if (!this->get()) throwDeadReference(__PRETTY_FUNCTION__);
    return *this->get();
  }

  // Tables and row sets are walked without a star, for (TypeRow& row : table->where(...)), so that
  // the loop holds them. With the star it would walk what nobody holds any more.
  T& operator*() const&& requires hasRows<T>
  = delete;
  auto begin() const requires hasRows<T> { return (**this).begin(); }
  auto end() const requires hasRows<T> { return nullptr; }
};

template <class T>
struct Convert<Held<T>> {
  using Plain = Convert<std::shared_ptr<T>>;
  static std::string name() { return Plain::name(); }
  static std::optional<Held<T>> from(const Value& value) {
    auto object = Plain::from(value);
    return object ? std::optional(Held<T>(std::move(*object))) : std::nullopt;
  }
  static Value to(const Held<T>& object) { return Plain::to(object); }
};
