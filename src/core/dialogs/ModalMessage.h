#pragma once
#include "core/dialogs/MonoModal.h"
#include "data/Forward.h"

// Says something, and may show a reward. Bad news has a title and a picture of its own.
class ModalMessage : public MonoModal {
  DESCRIBED(ModalMessage, MonoModal)
 public:
  // With atobOnClose the items of the reward fly to their counters when it closes. Without a button
  // text: "Okay".
  static Ref<ModalMessage> Make(const std::string& body, Held<OstrandML> oml = {},
                                bool atobOnClose = true, const std::string& buttonText = "");
  static Ref<ModalMessage> Sorry(const std::string& body);

  void close() override;

 private:
  void make(const Map& look, const std::string& body, Held<OstrandML> oml,
            const std::string& buttonText);

  Ref<Node> _display;  // shows the reward
  bool _atobOnClose = true;
};
