#pragma once
#include "data/rows/Held.h"

// The names of the data framework, for headers that only mention them.
namespace Tarnwell::Ostrand {
class Ostrand;
class OstrandAuthority;
class OstrandAuthorityDevice;
class OstrandAuthorityServer;
class OstrandObject;
class OstrandRow;
class OstrandRowSet;
class OstrandRowWrapper;
class OstrandWrite;
class TypeRow;
class TypeSelect;
class TypeTable;
}  // namespace Tarnwell::Ostrand

using Tarnwell::Ostrand::OstrandAuthority;
using Tarnwell::Ostrand::OstrandAuthorityDevice;
using Tarnwell::Ostrand::OstrandAuthorityServer;
using Tarnwell::Ostrand::OstrandObject;
using Tarnwell::Ostrand::OstrandRow;
using Tarnwell::Ostrand::OstrandRowSet;
using Tarnwell::Ostrand::OstrandRowWrapper;
using Tarnwell::Ostrand::OstrandWrite;
using Tarnwell::Ostrand::TypeRow;
using Tarnwell::Ostrand::TypeSelect;
using Tarnwell::Ostrand::TypeTable;

class OstrandML;
class OstrandMLLeaf;
class TieInDataSource;
class User;

// As keys and players read it; lists and maps as JSON.
std::string textForm(const Value& value);
// Where a value of that type is kept: "sprite" for "Sprite".
std::string columnFor(std::string_view typeName);
