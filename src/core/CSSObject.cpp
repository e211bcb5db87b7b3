/*
 * Publishes two fields under names that differ from their members' own.
 */
#include "core/CSSObject.h"

#include "engine/values/Class.h"

void CSSObject::describe(Class<CSSObject>& c) {
  c.field("classes", &CSSObject::obhjectClasses).field("css", &CSSObject::objectCss);
}
