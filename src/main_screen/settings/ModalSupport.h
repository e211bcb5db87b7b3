#pragma once
#include <string>
#include <vector>

#include "core/dialogs/MonoModal.h"

class DropDown;
class InputField;
class Text;

// A letter to those who look after the game: a question, or a report about another player. It also
// opens from the loading screen, before there is a player or a table.
class ModalSupport : public MonoModal {
  DESCRIBED(ModalSupport, MonoModal)
 public:
  enum class ReportReason { Generic, Chat, Message, Image };

  static Ref<ModalSupport> Make();
  // The additional text goes along unseen: the message in question, for example.
  static Ref<ModalSupport> Make(const User& reported, ReportReason reason,
                                const std::string& additionalInfo = "");

  void messageEdited();
  void tapSend();
  void tapFAQ();

 private:
  static Ref<ModalSupport> Open(bool report);
  void offerCategories();
  void send();

  Ref<Node> _faqArea;
  Ref<InputField> _email, _subject, _message;
  Ref<DropDown> _issue;
  Ref<Text> _charactersRemaining;
  std::vector<int> _issueIds;  // rows of "support_categories", one for each option
  int _minSubjectLength = 1, _minMessageLength = 1;
  bool _buttonLock = false;
  int _reportedId = -1;
  std::string _additionalInfo;
};
