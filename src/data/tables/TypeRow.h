#pragma once
#include "data/Forward.h"

template <class T>
struct Convert;

namespace Tarnwell::Ostrand {

// One row of a design table. Reading never changes a cell.
class TypeRow : public Object, public std::enable_shared_from_this<TypeRow> {
 public:
  TypeRow(Value columns, const TypeTable& table);  // columns: a map that has an "id"

  // As it stands; none when missing.
  const Value& operator[](std::string_view column) const { return _columns[column]; }
  bool has(std::string_view column) const { return _columns.map().has(column); }
  const Map& columns() const { return _columns.map(); }

  int id() const { return getInt("id"); }
  int getInt(std::string_view column) const;        // 0 when missing; throws for what is no number
  int64_t getInt64(std::string_view column) const;  // likewise
  float getFloat(std::string_view column) const;    // likewise
  // A map of translations reads as the player's language. "" and a log line when missing.
  std::string getString(std::string_view column) const;
  Value getJson(std::string_view column) const;      // a text is read as JSON; none when it is none
  Value getJsonList(std::string_view column) const;  // none unless it is a list
  std::shared_ptr<Sprite> getSprite(std::string_view column) const;
  // The subject is the preferred player when none is given.
  Held<OstrandML> getOML(std::string_view column, int level = 1,
                         Held<OstrandObject> who = nullptr) const;
  // The value function that the column holds, at level.
  double runFunction(std::string_view column, int level) const;
  // Of any type that Convert.h knows; include it for these three. A text comes in the device's
  // language.
  template <class T>
  T get(std::string_view column) const;
  template <class T>
  T get() const {
    return get<T>(columnFor(Convert<T>::name()));
  }
  template <class T>
  T getEnum(std::string_view column) const {
    return get<T>(column);
  }

  // The registered one, also for a row found by a filter or since replaced.
  Held<TypeTable> table() const;
  Held<TypeRow> next() const;  // by id, round and round
  Held<TypeRow> prev() const;

  // Writes the cells; the answer is what they held before, without the columns that are new.
  Map setOverrides(const Map& cells);

 private:
  enum class Language { Player, Device };
  std::string localised(std::string_view column, Language language) const;
  // "#F5A623", "245,166,35" or a name of the theme.
  Colour colour(std::string_view column) const;
  const Value& parsed(std::string_view column) const;  // a text cell as JSON, read once
  bool found(std::string_view column) const;           // else it logs

  Value _columns;
  mutable Value _parsed;
  Ref<TypeTable> _table;
  std::string _tableName;
};

template <class T>
T TypeRow::get(std::string_view column) const {
  if (!found(column)) return T();
  if constexpr (std::is_same_v<T, std::string>)
    return localised(column, Language::Device);
  else if constexpr (std::is_same_v<T, Held<OstrandML>>)
    return getOML(column);
  else if constexpr (std::is_same_v<T, std::shared_ptr<Sprite>>)
    return getSprite(column);
  else if constexpr (std::is_same_v<T, Colour>)
    return colour(column);
  else
    return (*this)[column].template to<T>().value_or(T());
}

}  // namespace Tarnwell::Ostrand
