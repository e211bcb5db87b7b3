/*
 * Copies the text to the clipboard and tells the player so. A picture goes the same way, as its
 * message with the file's path on the line below.
 */
#include "services/Share.h"

#include "data/texts/Localization.h"
#include "engine/system/Device.h"
#include "services/local/Question.h"

namespace {

class LocalShare : public Share {
 public:
  void text(const std::string& message) override {
    Device::SetClipboard(message);
    Question::Ask(localized("Copied, ready to be pasted wherever you like:\n{0}", {message}),
                  {{"Okay"}});
  }
  void picture(const std::string& file, const std::string& message) override {
    text(message + "\n" + file);
  }
};

}  // namespace

std::shared_ptr<Share> Share::Local() { return std::make_shared<LocalShare>(); }
