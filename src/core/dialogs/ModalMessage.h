#pragma once
#include "core/dialogs/MonoModal.h"
#include "data/Forward.h"

// Says something, and may show a reward.
class ModalMessage : public MonoModal {
  DESCRIBED(ModalMessage, MonoModal)
 public:
  // With atobOnClose the items of the reward fly to their counters when it closes. Without a button text: "Okay".
  static Ref<ModalMessage> Make(const std::string& body, Held<OstrandML> oml = {}, bool atobOnClose = true,
                                const std::string& buttonText = "");
  void make(const std::string& body, Held<OstrandML> oml, bool atobOnClose, const std::string& buttonText);

  void close() override;

 private:
  Ref<Node> _display;  // shows the reward
  bool _atobOnClose = true;
};
