/*
 * Shows the chosen option in a label and builds the list of options when it is opened. Touches
 * lead to open() or close(), and a tap on a line leads through close() to setPosition(), which
 * updates the label and then reports the change. The lines live only while the list is open.
 */
#include "engine/ui/DropDown.h"

#include <algorithm>

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Input.h"
#include "engine/ui/Text.h"
#include "engine/ui/TouchEvent.h"

void DropDown::describe(Class<DropDown>& c) {
  c.property("options", &DropDown::_options, &DropDown::setOptions);
  c.property("position", &DropDown::_position, &DropDown::setPosition)
      .event("changed", &DropDown::changed);
  c.field("label", &DropDown::_label)
      .field("list", &DropDown::_list)
      .field("lines", &DropDown::_lines);
  c.field("arrow", &DropDown::_arrow)
      .field("line", &DropDown::_line)
      .operation("close", &DropDown::close);
}

void DropDown::setOptions(std::vector<std::string> options) {
  // Lines of an open list belong to the old options, and their numbers may not fit the new ones.
  close();
  _options = std::move(options);
  // Goes back to the first option without running changed(), unlike setPosition().
  _position = 0;
  showChosen();
}

void DropDown::setPosition(int position) {
  // The inner max keeps the upper bound at 0 when there are no options; clamp() must not get a
  // bound of -1 below its lower one.
  position = std::clamp(position, 0, std::max(0, int(_options.size()) - 1));
  if (position == _position) return;
  _position = position;
  // The label is set first, so listeners of changed() find it up to date.
  showChosen();
  changed(position);
}

void DropDown::showChosen() {
  if (_label) _label->setText(_position < int(_options.size()) ? _options[size_t(_position)] : "");
}

bool DropDown::isOpen() const { return _list && _list->ownShown(); }

// The lines are made anew each time, since their texts may have changed.
void DropDown::open() {
  if (isOpen() || !_list || !_lines || !_line) return;
  for (int i = 0; i < int(_options.size()); ++i) {
    Node* line = _line->make(_lines.get());
    if (auto* text = line->below<Text>()) text->setText(_options[size_t(i)]);
    // The image is made invisible rather than hidden, so the line itself stays shown.
    if (auto* image = line->get<Image>()) image->setAlpha(i == _position ? 1 : 0);
    if (auto* button = line->below<Button>())
      button->clicked.listen(this, [this, i] {
        // Closing first means that listeners of changed() find the list shut. A tap on the option
        // already chosen only closes it, since setPosition() then returns early.
        close();
        setPosition(i);
      });
  }
  _list->show();
}

void DropDown::close() {
  if (!isOpen()) return;
  _list->hide();
  for (Node* line : _lines->children()) destroy(line);
}

void DropDown::showState() {
  // Follows interactable alone; a group above that forbids use leaves the arrow as it is.
  if (_arrow) _arrow->show(interactable());
}

bool DropDown::touch(const TouchEvent& event) {
  if (event.kind == TouchEvent::Click && usable()) {
    if (isOpen())
      close();
    else
      open();
    Input::Tapped();
  }
  return event.kind == TouchEvent::Down || event.kind == TouchEvent::Up ||
         event.kind == TouchEvent::Click;
}
