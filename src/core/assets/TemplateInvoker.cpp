/*
 * Makes a view of its template on creation; without a template there is no view.
 */
#include "core/assets/TemplateInvoker.h"

#include "engine/names/Class.h"
#include "engine/scene/Template.h"

void TemplateInvoker::describe(Class<TemplateInvoker>& c) {
  c.field("template", &TemplateInvoker::_template);
}
void TemplateInvoker::create() {
  if (_template) _target = _template->make();
}
