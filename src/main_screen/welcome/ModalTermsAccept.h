#pragma once
#include <functional>

#include "core/dialogs/MonoModal.h"

class Button;
class Text;

// Asks the player to accept the terms of service and the privacy policy. There is no way around it.
class ModalTermsAccept : public MonoModal {
  DESCRIBED(ModalTermsAccept, MonoModal)
 public:
  static Ref<ModalTermsAccept> Make(std::function<void()> acceptCallback);

  void tapAccept();  // closes once the server has noted it
  void tapTOS();
  void tapPP();

  bool touch(const TouchEvent& event) override;  // the links in the text

 private:
  void make(std::function<void()> acceptCallback);
  void accepted();
  void refused();

  Ref<Button> _acceptButton;
  Ref<Text> _linkText;
  std::function<void()> _callback;
};
