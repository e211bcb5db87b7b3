#include "backend/store/Ledger.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>

#include "backend/Commands.h"
#include "base/Functions.h"
#include "base/Json.h"
#include "base/Log.h"
#include "base/Random.h"

namespace backend {
namespace {
double numberIn(const Value& value) { return value.toDouble().value_or(0); }
std::string textIn(const Value& value) { return value.toText().value_or(""); }
Value wholeIfItIs(double number) {
  return number == std::trunc(number) ? Value(int64_t(number)) : Value(number);
}

// As numbers when both are numbers, else as texts.
bool holds(const Value& left, std::string_view sign, const Value& right) {
  auto a = left.toDouble(), b = right.toDouble();
  std::partial_ordering order =
      a && b ? *a <=> *b : std::partial_ordering(textIn(left) <=> textIn(right));
  if (sign == ">=") return order >= 0;
  if (sign == ">") return order > 0;
  if (sign == "<=") return order <= 0;
  if (sign == "<") return order < 0;
  return sign == "=" ? order == 0 : sign == "!=" && order != 0;
}

double summary(std::string_view test, const std::vector<double>& values) {
  if (test == "count") return double(values.size());
  if (test == "sum") return std::accumulate(values.begin(), values.end(), 0.0);
  if (test == "max") return values.empty() ? 0 : std::ranges::max(values);
  return test == "distinct" ? double(std::set(values.begin(), values.end()).size()) : 0;
}

void addTo(Row& row, std::string_view column, double by) {
  row.set(column, wholeIfItIs(numberIn(row[column]) + by));
}
}  // namespace

Ledger::Ledger(Call& call) : Ledger(call, player(call.user)) {}
Ledger::Ledger(Call& call, Owner owner) : Ledger(call.rows, call.world.tables, std::move(owner)) {}
Ledger::Ledger(Rows& rows, const Tables& tables, Owner owner)
    : _rows(rows), _tables(tables), _owner(std::move(owner)) {}

bool Ledger::meets(const Value& goal, int level) {
  return std::ranges::all_of(settled(goal, level), [this](const Value& token) {
    return token["type"] == "row" ||
           holds(valueOf(token) - beginning(token), token["operator"].text(), token["target"]);
  });
}

double Ledger::progress(const Value& goal) {
  double sum = 0;
  for (const Value& token : settled(goal, 1)) sum += valueOf(token) - beginning(token);
  return sum;
}

void Ledger::begin(const Value& goal) {
  for (const Value& token : settled(goal, 1)) {
    if (token["relative"].isNone()) continue;
    _rows.row(_owner, "ostrand_ml_relative", textIn(token["relative"]))
        .set("value", wholeIfItIs(valueOf(token)));
  }
}

bool Ledger::charge(const Value& cost, int level) {
  List tokens = settled(cost, level);
  std::map<std::pair<Row*, std::string>, double> due;  // a cost may name the same cell twice
  for (const Value& token : tokens) {
    if (token["type"] == "cell")
      due[{&cell(token), textIn(token["column"])}] += numberIn(token["target"]);
  }
  auto covered = [](const auto& part) {
    return numberIn((*part.first.first)[part.first.second]) >= part.second;
  };
  if (!meets(tokens) || !std::ranges::all_of(due, covered)) return false;
  for (const auto& [where, amount] : due) addTo(*where.first, where.second, -amount);
  return true;
}

List Ledger::grant(const Value& payout, int level) {
  List tokens = settled(payout, level);
  for (const Value& token : tokens) {
    if (token["type"] != "cell") continue;
    Row& row = cell(token);
    std::string_view column = token["column"].text(), sign = token["operator"].text();
    double amount = numberIn(token["target"]);
    if (sign == "time_extend") row.set(column, std::max(row.whole(column), World::Now()));
    addTo(row, column, sign.starts_with('<') || sign.starts_with('-') ? -amount : amount);
  }
  return tokens;
}

void Ledger::count(std::string_view stat, int64_t by) {
  if (by) _rows.row(_owner, "stats", stat).add("c", by);
}

void Ledger::keepBest(std::string_view name, int64_t value) {
  if (value > stat(name)) _rows.row(_owner, "stats", name).set("c", value);
}

int64_t Ledger::stat(std::string_view stat) { return _rows.row(_owner, "stats", stat).whole("c"); }

List Ledger::Amount(std::string_view rowSet, const Value& rowKey, int64_t amount) {
  return {Value(Map{{"type", "cell"},
                    {"rowSet", rowSet},
                    {"rowKey", textIn(rowKey)},
                    {"column", "amount"},
                    {"operator", ">="},
                    {"target", amount}})};
}

int64_t Ledger::draw(const std::string& table, std::string_view column, const List& where) const {
  int64_t drawn = 0;
  double total = 0;
  for (const auto& entry : _tables.rows(table)) {
    const TableRow& row = entry.row;
    auto passes = [&](const Value& test) {
      return holds(row[test.at(0).text()], test.at(1).text(), test.at(2));
    };
    double weight = numberIn(row[column]);
    if (weight <= 0 || !std::ranges::all_of(where, passes)) continue;
    total += weight;
    if (Random::App().real(0, total) <= weight) drawn = row.whole("id");
  }
  return drawn;
}

// The tokens with plain values for row and target.
List Ledger::settled(const Value& expression, int level) {
  if (expression.isNone()) Log::Error("No expression is there, which makes it free and nothing");
  List tokens = (expression.isText() ? Json::ReadOrNone(expression.text()) : expression).list();
  for (Value& token : tokens) {
    if (token["rowKey"].isMap())
      token.editMap().set("rowKey", textIn(special(token["rowKey"], level)));
    if (token["target"].isMap()) token.editMap().set("target", special(token["target"], level));
  }
  return tokens;
}

Value Ledger::special(const Value& field, int level) {
  std::string_view type = field["type"].text();
  if (type == "weightedRandom")
    return draw(textIn(field["table"]), field["column"].text(), field["where"].list());
  if (type == "func" || type == "function")
    return wholeIfItIs(Functions::run(textIn(field["func"]), level));
  if (type == "time") return World::Now() + field["offset"].toLong().value_or(0);
  if (type == "lookup") {
    for (Row* row : _rows.all(_owner, field["rowSet"].text())) {
      if (row->text(field["lookupColumn"].text()) == textIn(field["value"]))
        return (*row)[field["returnColumn"].text()];
    }
  }
  return 0;
}

Row& Ledger::cell(const Value& token) {
  return _rows.row(_owner, token["rowSet"].text(), textIn(token["rowKey"]));
}

double Ledger::valueOf(const Value& token) {
  if (token["type"] == "cell") return numberIn(cell(token)[token["column"].text()]);
  if (token["type"] != "rowSet") return 0;
  std::vector<double> values;
  for (Row* row : _rows.all(_owner, token["rowSet"].text())) {
    auto passes = [row](const Value& test) {
      return holds((*row)[test["column"].text()], test["operator"].text(), test["value"]);
    };
    if (std::ranges::all_of(token["where"].list(), passes))
      values.push_back(numberIn((*row)[token["column"].text()]));
  }
  return summary(token["test"].text(), values);
}

double Ledger::beginning(const Value& token) {
  if (token["relative"].isNone()) return 0;
  return numberIn(_rows.row(_owner, "ostrand_ml_relative", textIn(token["relative"]))["value"]);
}
}  // namespace backend
