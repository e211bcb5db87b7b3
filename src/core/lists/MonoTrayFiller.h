#pragma once
#include "core/lists/MonoTray.h"
#include "data/rows/OstrandRowSet.h"

// Fills the tray beside it from a design table or a row set, as the template says.
class MonoTrayFiller : public Component {
  DESCRIBED(MonoTrayFiller, Component)
 public:
  enum class FillType { TypeTable, RowSet };
  enum class RowSetObject { User, Alliance };  // whose row set
  struct WhereFilter {
    std::string _column;
    OstrandRowSet::Operator _operator = OstrandRowSet::Operator::Equals;
    std::string _value;
  };

  void create() override;

 private:
  void fill();
  void fillFromTable();
  void fillFromRowSet();
  // None, with a log line, for the club of a player without one.
  Held<OstrandRowSet> rowSet() const;
  template <class Rows>
  void show(const Rows& rows);

  bool passes(const OstrandRow& row) const;
  bool tracks() const { return _listenForUpdates && !_whereFilters.empty(); }
  void rowAdded(OstrandRow& row);
  void rowUpdated(OstrandRow& row);
  void add(OstrandRow& row);

  FillType _fillType = FillType::TypeTable;
  RowSetObject _rowSetObject = RowSetObject::User;
  std::string _tableName;
  std::vector<WhereFilter> _whereFilters;
  bool _waitOneFrame = false;
  bool _listenForRecords = false;
  bool _listenForUpdates = false;  // adds rows that come to pass the filters
  bool _lazyFill = false;
  std::string _sortColumn;
  bool _sortDescending = false;
  bool _SetUpdateAsFirst = false;                // new items come first
  std::vector<Held<OstrandRow>> _updateTracker;  // the rows shown
  Subscription _rowSet, _rowSetUpdate;
};
