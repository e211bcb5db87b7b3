/*
 * Appends each event as a line of JSON to analytics.txt in the data folder, and answers the
 * privacy questions with fixed values.
 */
#include "services/Analytics.h"

#include <fstream>

#include "base/Files.h"
#include "base/Json.h"
#include "data/texts/Localization.h"
#include "engine/scene/App.h"

namespace {

class LocalAnalytics : public Analytics {
 public:
  void event(const std::string& name, const Map& data) override {
    // Opened at the first event; append mode keeps the lines of earlier runs.
    if (!_file.is_open()) _file.open(Files::Data() / "analytics.txt", std::ios::app);
    // endl also flushes, so a line is not left in the stream's buffer.
    _file << Json::Write(Map{{"event", name}, {"data", data}}) << std::endl;
  }
  bool optedOut() override { return false; }
  void privacyPage(std::function<void(const std::string&, const std::string&)> answer) override {
    nextFrame([answer] { answer("", localized("The statistics stay on this machine.")); });
  }

 private:
  std::ofstream _file;
};

}  // namespace

std::shared_ptr<Analytics> Analytics::Local() { return std::make_shared<LocalAnalytics>(); }
