#pragma once
#include "data/rows/OstrandRow.h"
#include "data/tables/TypeRow.h"

namespace Tarnwell::Ostrand {

// Base of classes that give the columns of one row names of their own. Data binding takes it as a
// source.
class OstrandRowWrapper : public Object {
 public:
  explicit OstrandRowWrapper(Held<OstrandRow> row) : _row(std::move(row)) {}
  const Held<OstrandRow>& row() const { return _row; }
  virtual Held<TypeRow> type() const { return nullptr; }

 private:
  Held<OstrandRow> _row;
};

}  // namespace Tarnwell::Ostrand
