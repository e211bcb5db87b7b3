/*
 * Selects rows by the settings of the template and puts them into the tray on the same node.
 * create() fills at once or a frame later, from a design table or from a row set of the player or
 * the alliance; the rows are filtered, then sorted, and end in show(). A row set can also be
 * listened to, and rows that turn up later go one by one through add().
 */
#include "core/lists/MonoTrayFiller.h"

#include <algorithm>

#include "base/Log.h"
#include "core/lists/LazyFiller.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/rows/Ostrand.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"

using Filler = MonoTrayFiller;
using Operator = OstrandRowSet::Operator;

static Enumeration<Filler::FillType> fillTypes{{"TypeTable", Filler::FillType::TypeTable},
                                               {"RowSet", Filler::FillType::RowSet}};
static Enumeration<Filler::RowSetObject> objects{{"User", Filler::RowSetObject::User},
                                                 {"Alliance", Filler::RowSetObject::Alliance}};
static Enumeration<Operator> operators{{"Equals", Operator::Equals},
                                       {"NotEquals", Operator::NotEquals},
                                       {"GreaterThan", Operator::GreaterThan},
                                       {"LessThan", Operator::LessThan},
                                       {"GreaterThanOrEquals", Operator::GreaterThanOrEquals},
                                       {"LessThanOrEquals", Operator::LessThanOrEquals},
                                       {"In", Operator::In},
                                       {"NotIn", Operator::NotIn}};

template <>
struct Convert<Filler::WhereFilter> {
  static std::string name() { return "MonoTrayFiller.WhereFilter"; }
  // A filter is taken whole or not at all: if the column, the value or the operator can't be
  // converted, there is none.
  static std::optional<Filler::WhereFilter> from(const Value& value) {
    auto column = value["_column"].toText(), wanted = value["_value"].toText();
    auto oper = Convert<Operator>::from(value["_operator"]);
    return column && wanted && oper ? std::optional(Filler::WhereFilter{*column, *oper, *wanted})
                                    : std::nullopt;
  }
  static Value to(const Filler::WhereFilter& filter) {
    return Map{{"_column", filter._column},
               {"_operator", Convert<Operator>::to(filter._operator)},
               {"_value", filter._value}};
  }
};

void MonoTrayFiller::describe(Class<MonoTrayFiller>& c) {
  c.field("waitOneFrame", &Filler::_waitOneFrame).field("_fillType", &Filler::_fillType);
  c.field("_rowSetObject", &Filler::_rowSetObject).field("_tableName", &Filler::_tableName);
  c.field("_whereFilters", &Filler::_whereFilters)
      .field("_listenForRecords", &Filler::_listenForRecords);
  c.field("_listenForUpdates", &Filler::_listenForUpdates).field("_lazyFill", &Filler::_lazyFill);
  c.field("_sortColumn", &Filler::_sortColumn).field("_sortDescending", &Filler::_sortDescending);
  c.field("_SetUpdateAsFirst", &Filler::_SetUpdateAsFirst);
}

void MonoTrayFiller::create() {
  if (_waitOneFrame)
    nextFrame(later(this, [this] { fill(); }));
  else
    fill();
}

void MonoTrayFiller::fill() {
  if (_fillType == FillType::RowSet)
    fillFromRowSet();
  else
    fillFromTable();
}

template <class Rows>
void MonoTrayFiller::show(const Rows& rows) {
  auto& tray = *node().get<MonoTray>();
  // The lazy filler is not stored, since its own pending callbacks hold it until the queue is used
  // up.
  if (_lazyFill)
    MonoTray::LazyFiller::Make(tray)->fillWith(rows).fill();
  else
    tray.fillWith(rows);
}

void MonoTrayFiller::fillFromTable() {
  auto table = TypeSelect::Select(_tableName);
  if (!table) return Log::Warning(node().path() + ": no design table " + _tableName);
  // Each filter narrows the result of the one before, so a row must pass them all. The operator's
  // number is the index into OperatorTexts, so both must keep the same order.
  for (const WhereFilter& filter : _whereFilters)
    table = table->where(filter._column, OstrandRowSet::OperatorTexts[size_t(filter._operator)],
                         filter._value);
  if (_sortColumn.empty())
    show(*table);
  else
    show(table->sort(_sortColumn, _sortDescending));
}

Held<OstrandRowSet> MonoTrayFiller::rowSet() const {
  if (_rowSetObject == RowSetObject::User) return (**Game::Me)[_tableName];
  // Zero stands for no alliance and leads to the log line below; otherwise the table is taken from
  // the alliance's own row.
  int club = Game::Me->getInt("alliance");
  if (club)
    return (
        *Ostrand::GetAuthority(Ostrand::AuthorityType::Server).get(club, "alliance"))[_tableName];
  Log::Error("You are not member of alliance");
  return nullptr;
}

void MonoTrayFiller::fillFromRowSet() {
  auto rows = rowSet();
  if (!rows) return;
  // Subscribed before rows is replaced by its filtered versions. The handlers therefore also get
  // rows that don't match, and test the filters themselves.
  if (_listenForRecords)
    _rowSet = rows->onAdd.add(this, [this](OstrandRow& row) { rowAdded(row); });
  // Without filters no update can make a row begin to pass, so tracks() is false and updates are
  // not listened to.
  if (tracks())
    _rowSetUpdate = rows->onUpdate.add(this, [this](OstrandRow& row) { rowUpdated(row); });
  for (const WhereFilter& filter : _whereFilters)
    rows = rows->where(filter._column, filter._operator, filter._value);
  auto list = _sortColumn.empty() ? rows->toList() : rows->sort(_sortColumn, _sortDescending);
  // The rows shown at the start are remembered, so that an update to one of them doesn't add it
  // again.
  if (tracks()) _updateTracker = list;
  show(list);
}

// --- Later rows ---

bool MonoTrayFiller::passes(const OstrandRow& row) const {
  // With no filters this is true, as all_of is for an empty range.
  return std::all_of(_whereFilters.begin(), _whereFilters.end(), [&](const WhereFilter& filter) {
    return OstrandRowSet::test(row[filter._column], filter._operator, filter._value);
  });
}

void MonoTrayFiller::rowAdded(OstrandRow& row) {
  if (passes(row)) add(row);
}

void MonoTrayFiller::rowUpdated(OstrandRow& row) {
  // Compared by address, so only the very same row object counts as known.
  bool known = std::any_of(_updateTracker.begin(), _updateTracker.end(),
                           [&](auto& shown) { return shown.get() == &row; });
  // With a filter for more than 5, a row that goes from 5 to 6 is added; its next step to 7 adds
  // nothing, as it is known by then.
  if (!known && passes(row)) add(row);
}

void MonoTrayFiller::add(OstrandRow& row) {
  Held<OstrandRow> held = row.shared_from_this();
  // Rows that came through onAdd are remembered too, or their first update would add a second
  // item.
  if (tracks()) _updateTracker.push_back(held);
  Ref<Node> item =
      node().need<MonoTray>().addDefaultChicklet(std::make_shared<TieInDataSource>(held));
  // Later rows are not sorted in: they go to the end, or to the front with this setting.
  if (_SetUpdateAsFirst) item->toFirst();
}
