#pragma once

#include <optional>

#include "core/dialogs/MonoModal.h"
#include "core/root/User.h"
#include "data/Forward.h"

class Button;
class InputField;
class SharedAvatar;
class Text;

// Writes a letter to another player.
class ModalMessageCompose : public MonoModal {
  DESCRIBED(ModalMessageCompose, MonoModal)
 public:
  // Without a recipient the player chooses one. replyTo: the letter that this one answers.
  static Ref<ModalMessageCompose> Make(const std::string& prefillRecipient = "",
                                       const std::string& prefillBody = "",
                                       std::optional<int> replyTo = {});

  void updateLength();
  void tapSelect();
  void tapSend();

 private:
  void setRecipient(const std::string& userId);
  void showRecipient();
  void quote(std::optional<int> replyTo);

  Ref<InputField> _textInput;
  Ref<Text> _charCount, _replyText;
  Ref<Button> _buttonSend;
  Ref<Node> _buttonSelect;
  Ref<SharedAvatar> _avatar;
  Held<User> _recipient;
  std::optional<int> _replyTo;
  bool _sending = false;
};
