/*
 * Binds the two members to the template names "classes" and "css".
 */
#include "core/widgets/CSSObject.h"

#include "engine/names/Class.h"

void CSSObject::describe(Class<CSSObject>& c) {
  c.field("classes", &CSSObject::obhjectClasses).field("css", &CSSObject::objectCss);
}
