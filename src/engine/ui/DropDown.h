#pragma once
#include <string>
#include <vector>

#include "engine/ui/Control.h"
#include "engine/ui/Text.h"

// Shows one of several texts; a tap opens the list of all.
class DropDown : public Control {
  DESCRIBED(DropDown, Control)
 public:
  Event<int> changed;

  const std::vector<std::string>& options() const { return _options; }
  void setOptions(std::vector<std::string> options);
  int position() const { return _position; }
  void setPosition(int position);

  bool isOpen() const;
  void open();
  void close();
  void choose(int position);

  bool touch(const TouchEvent& event) override;
  void create() override;
  void hidden() override;

 private:
  void showChosen();

  std::vector<std::string> _options;
  int _position = 0;
  Ref<Text> _label;
  Ref<Node> _list;  // hidden while closed; a touch beside it closes it
  Ref<Node> _lines;  // where the lines go
  std::shared_ptr<Template> _line;  // with a Button, a Text and a node "chosen"
};
