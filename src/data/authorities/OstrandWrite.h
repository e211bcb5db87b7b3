#pragma once
#include "data/Forward.h"

namespace Tarnwell::Ostrand {

// The files of the device authority, one per row set: a digest that tells damage, then the rows as
// JSON. Changes are written two minutes after the first one, at pause and at quit.
class OstrandWrite : public Object {
 public:
  enum class CloudSave { Enabled, Disabled };
  static bool CloudSaveEnabled();  // the server gets a copy of all that is written

  explicit OstrandWrite(OstrandAuthority& authority) : _authority(authority) {}

  void becameDirty(OstrandRowSet& rowSet);  // once until it is written
  void flush();

  // A damaged file leaves the set empty and is kept beside it.
  static void Read(OstrandRowSet& rowSet);
  // Throws for names that could leave the folder.
  static std::string FileName(std::string_view objectType, std::string_view objectId,
                              std::string_view rowSet);

 private:
  static bool Write(const OstrandRowSet& rowSet);

  OstrandAuthority& _authority;
  std::vector<Held<OstrandRowSet>> _dirtyRowSets;
  bool _scheduled = false;
};

}  // namespace Tarnwell::Ostrand
