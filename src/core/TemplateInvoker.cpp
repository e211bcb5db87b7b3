/*
 * Makes the configured template on creation and keeps the result; without a template it does
 * nothing.
 */
#include "core/TemplateInvoker.h"

#include "engine/scene/Template.h"
#include "engine/values/Class.h"

void TemplateInvoker::describe(Class<TemplateInvoker>& c) { c.field("template", &TemplateInvoker::_template); }
void TemplateInvoker::create() {
  if (_template) _target = _template->make();
}
