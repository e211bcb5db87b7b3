/*
 * Collects changed row sets and writes them at flush; the list shares ownership, so they live at
 * least until then.
 */
#include "data/OstrandWrite.h"

#include "data/OstrandAuthority.h"

namespace Tarnwell::Ostrand {

void OstrandWrite::becameDirty(OstrandRowSet& rowSet) { _dirtyRowSets.push_back(rowSet.shared_from_this()); }

void OstrandWrite::flush() {
  for (const auto& rowSet : _dirtyRowSets) rowSet->deviceAuthorityWrite();
  _dirtyRowSets.clear();
}

}  // namespace Tarnwell::Ostrand
