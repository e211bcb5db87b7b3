#pragma once
#include "data/rows/OstrandObject.h"

class Image;

// Not built yet.
class Alliance : public OstrandObject {
 public:
  static constexpr const char* ObjectType = "alliance";
  using OstrandObject::OstrandObject;

  static void loadAvatar(const Alliance& /*club*/, Image& /*image*/) {}

 private:
  static inline const ObjectClass<Alliance> _class;
};
