#include "core/TemplateInvoker.h"

#include "engine/scene/Template.h"
#include "engine/values/Class.h"

void TemplateInvoker::describe(Class<TemplateInvoker>& c) { c.field("template", &TemplateInvoker::_template); }
void TemplateInvoker::create() { _target = _template->make(); }
