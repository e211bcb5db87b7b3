#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/ui/Control.h"

class Template;
class Text;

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

  bool touch(const TouchEvent& event) override;
  void start() override { showChosen(); }
  void hidden() override { close(); }

 private:
  void showChosen();
  void showState() override;

  std::vector<std::string> _options;
  int _position = 0;
  Ref<Text> _label;
  Ref<Node> _arrow;                 // hidden while there is no choice to make
  Ref<Node> _list;                  // shown while open
  Ref<Node> _lines;                 // holds the options
  std::shared_ptr<Template> _line;  // an Image, seen behind the chosen option, a Button and a Text
};
