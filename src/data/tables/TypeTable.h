#pragma once
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeRow.h"

namespace Tarnwell::Ostrand {

// A read-only design table: rows by id, in the order in which the server gave them. Filters share
// the rows.
class TypeTable : public Object, public std::enable_shared_from_this<TypeTable> {
 public:
  // data: {row key: {column: value}}; anything else gives an empty table. The hash is the server's,
  // of this content.
  explicit TypeTable(std::string name, const Value& data = {}, std::string hash = "");

  class Iterator {
   public:
    TypeRow& operator*() const { return *_row; }
    Iterator& operator++() {
      _row = _table->rowAt(++_at);
      return *this;
    }
    bool operator==(std::nullptr_t) const { return !_row; }

   private:
    friend TypeTable;
    explicit Iterator(const TypeTable* table)
        : _table(table), _kept(table->weak_from_this().lock()), _row(table->rowAt(0)) {}
    const TypeTable* _table;
    std::shared_ptr<const TypeTable> _kept;  // a reply may replace it during the walk
    size_t _at = 0;
    Held<TypeRow> _row;
  };

  const std::string& name() const { return _name; }
  const std::string& hash() const { return _hash; }
  size_t count() const { return _rows.size(); }
  Iterator begin() const { return Iterator(this); }
  std::nullptr_t end() const { return nullptr; }
  Held<TypeRow> row(std::string_view key) const;
  Held<TypeRow> row(int id) const { return row(std::to_string(id)); }
  Held<TypeRow> operator[](auto key) const { return row(key); }
  Held<TypeRow> first() const;
  Held<TypeRow> last() const;
  // The first row whose "name" reads so. Goes through an index that follows every change: cheap
  // enough for each frame.
  Held<TypeRow> named(std::string_view name) const;
  std::vector<Held<TypeRow>> toList() const;

  // A text is compared as text, equal for "=" and different for every other operator; numbers by =
  // != > >= < <=.
  Held<TypeTable> where(std::string_view column, std::string_view oper, const Value& value) const;
  Held<TypeTable> where(std::string_view column, OstrandRowSet::Operator oper,
                        std::string_view text) const;
  Held<TypeTable> whereIn(std::string_view column, const std::vector<std::string>& values) const;
  Held<TypeTable> whereNotIn(std::string_view column, const std::vector<std::string>& values) const;
  // As numbers.
  std::vector<Held<TypeRow>> sort(std::string_view column, bool desc = false) const;
  // Round and round.
  Held<TypeRow> next(const TypeRow& current, std::string_view sortColumn = "id") const;
  Held<TypeRow> prev(const TypeRow& current, std::string_view sortColumn = "id") const;
  float max(std::string_view column) const;  // at least -9999
  std::vector<std::string> listString(std::string_view column) const;
  bool containsRow(const TypeRow& row) const;
  Held<TypeRow> random() const;
  Held<TypeRow> weightedRandom(std::string_view column) const;  // none when all weights are 0
  // By the columns of Config::OstrandTypeAlts.
  Held<TypeRow> alt(const List& keys) const;

  // How the filters compare.
  template <class Number>
  static bool test(Number cell, Number value, std::string_view oper) {
    if (oper == "=") return cell == value;
    if (oper == "!=") return cell != value;
    if (oper == ">") return cell > value;
    if (oper == "<") return cell < value;
    if (oper == ">=") return cell >= value;
    return oper == "<=" && cell <= value;
  }
  static bool testString(std::string_view cell, std::string_view value, std::string_view oper) {
    return (cell == value) == (oper == "=");
  }

  void append(const Value& data);     // rows of known keys are replaced in their place
  Map setOverrides(const Map& rows);  // {row key: {column: value}}; answers what was there before
  Map data() const;                   // {row key: {column: value}}
  void changed() { _named.reset(); }  // by whoever writes a cell

 private:
  template <class Test>
  Held<TypeTable> filtered(Test passes) const;

  Held<TypeRow> rowAt(size_t place) const;  // none behind the last
  Held<TypeRow> made(std::string_view key, Value& row) const;

  std::string _name, _hash;
  mutable Map _rows;  // columns, until somebody looks: then the row itself takes their place
  mutable std::optional<Map> _named;
};

}  // namespace Tarnwell::Ostrand
