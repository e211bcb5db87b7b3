/*
 * Makes a node from a shared template, in place of its own node or as a child of it, and then
 * removes itself. Depending on the strategy, create, start or an outside call of run sets this
 * off. All three end in runInternal, which makes the view, hands it the stored texts and announces
 * it through _afterCreation.
 */
#include "core/widgets/SharedItemSwapper.h"

#include "core/helpers/TextHelpers.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"

static Enumeration<SharedItemSwapper::InvokationStrategy> moments{
    {"Creation", SharedItemSwapper::InvokationStrategy::Creation},
    {"FirstFrame", SharedItemSwapper::InvokationStrategy::FirstFrame},
    {"Manual", SharedItemSwapper::InvokationStrategy::Manual}};
static Enumeration<SharedItemSwapper::ReplacementStrategy> places{
    {"Replace", SharedItemSwapper::ReplacementStrategy::Replace},
    {"Child", SharedItemSwapper::ReplacementStrategy::Child}};

void SharedItemSwapper::describe(Class<SharedItemSwapper>& c) {
  c.field("sharedTemplate", &SharedItemSwapper::sharedTemplate)
      .field("_invokeOn", &SharedItemSwapper::_invokeOn);
  c.field("_replacementStrategy", &SharedItemSwapper::replacementStrategy);
  c.field("_destroyImageOnChild", &SharedItemSwapper::destroyImageOnChild);
  c.field("_callMake", &SharedItemSwapper::callMake)
      .field("_parameters", &SharedItemSwapper::_parameters);
  c.event("_afterCreation", &SharedItemSwapper::_afterCreation);
}

void SharedItemSwapper::create() {
  if (_invokeOn == InvokationStrategy::Creation && !_instance) runInternal();
}

void SharedItemSwapper::start() {
  // If run was called before the first frame, _instance is already set and no second view is made.
  if (_invokeOn == InvokationStrategy::FirstFrame && !_instance) runInternal();
}

Node* SharedItemSwapper::run(std::vector<std::string> parameters) {
  _parameters = std::move(parameters);
  return runInternal();
}

Node* SharedItemSwapper::runInternal() {
  if (!sharedTemplate) throw std::runtime_error(node().path() + " has no view to make");
  bool replaces = replacementStrategy == ReplacementStrategy::Replace;
  // Taken while the placeholder still holds its place, so that the view can move to the same index
  // among the siblings.
  size_t place = node().index();
  Node* view = sharedTemplate->make(replaces ? node().parent() : &node());
  _instance = view;
  if (callMake) makeView(*view);
  if (replaces) {
    view->setIndex(place);
    destroy(node());
  } else if (destroyImageOnChild) {
    // The node itself stays as the view's parent; only its placeholder picture goes.
    destroy(node().get<Image>());
  }
  destroy(this);
  _afterCreation(view);
  return view;
}

void SharedItemSwapper::makeView(Node& view) const {
  // Case is ignored, so a template named sharedAvatar finds a component of class SharedAvatar.
  std::string name = TextHelpers::ToLower(sharedTemplate->prototype().name);
  for (Component* part : view.components()) {
    if (TextHelpers::ToLower(part->info().simpleName()) != name) continue;
    // Only the first component of that name counts. If it has no make operation, or no component
    // matches, the view stays as the template made it and the texts go unused.
    const Operation* make = part->info().operation("make");
    if (make && !make->call(part, List(_parameters.begin(), _parameters.end())))
      throw std::runtime_error(make->signature() + " of " + view.path() +
                               " does not take the given texts");
    return;
  }
}
