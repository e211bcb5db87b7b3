#pragma once
#include "data/Forward.h"

namespace Tarnwell::Ostrand {

// Writes the changed row sets of the device authority: two minutes after the first change, at pause and at quit.
class OstrandWrite : public Object {
 public:
  explicit OstrandWrite(OstrandAuthority& authority) : _authority(authority) {}

  void becameDirty(OstrandRowSet& rowSet);
  void flush();

 private:
  void scheduleFlush();

  OstrandAuthority& _authority;
  std::vector<Held<OstrandRowSet>> _dirtyRowSets;
  bool _scheduled = false;
};

}  // namespace Tarnwell::Ostrand
