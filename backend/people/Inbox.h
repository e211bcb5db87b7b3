#pragma once
#include "backend/store/Rows.h"

namespace backend {
namespace Inbox {
// A new, unread message from the game itself: a row of "message_templates" and the values for its
// placeholders. The caller may set more, such as "attachment", "metadata" or another "sender".
Row& Deliver(Rows& rows, int64_t user, int64_t messageTemplate, const Map& vars = {});

// Whether those whom he does not know have left him so many unread ones that no more shall come.
bool IsFullOfStrangers(Rows& rows, int64_t user);
}  // namespace Inbox
}  // namespace backend
