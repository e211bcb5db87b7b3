/*
 * Plays push messages with files and questions. start reports the notification in the file that
 * OpenedBy names, then a timer looks for notification.json in the data folder: what it reads goes
 * to received, and to opened as well if the player chooses so. The permission is separate from
 * this, a number in LocalStore that ask() sets and state() reads.
 */
#include "services/Push.h"

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Json.h"
#include "base/Log.h"
#include "data/texts/Localization.h"
#include "engine/scene/App.h"
#include "engine/scene/Timer.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "services/local/Question.h"

namespace {

std::optional<Push::Notification> readNotification(const Files::Path& file) {
  auto text = Files::Read(file);
  auto read = text ? Json::Read(*text) : std::nullopt;
  // A file that can't be read, isn't JSON or holds something other than a map is no notification.
  if (!read || !read->isMap()) return {};
  return Push::Notification{std::string((*read)["title"].text()),
                            std::string((*read)["body"].text()), (*read)["data"].map()};
}

// Whatever is written to notification.json in the data folder while the app runs arrives as a
// notification.
class LocalPush : public Push {
 public:
  void start(const std::string&, const std::string&, Handler opened, Handler received) override {
    if (!OpenedBy->empty()) {
      // The file is read at once; only the report waits for the next frame.
      auto first = readNotification(OpenedBy.get());
      if (first) nextFrame([opened, first] { opened(*first); });
      if (!first) Log::Error("No notification in " + OpenedBy.get());
    }
    Timer::Every(nullptr, 1, [opened, received] {
      Files::Path file = Files::Data() / "notification.json";
      if (!Files::Exists(file)) return;
      auto next = readNotification(file);
      // Removed before the check, so that an unreadable file does not come up again at every tick
      // and a good one is reported once.
      Files::Remove(file);
      if (!next) return;
      received(*next);
      Question::Ask(next->title + "\n" + next->body,
                    {{"Open", [=] { opened(*next); }}, {"Ignore"}});
    });
  }

  void ids(std::function<void(const std::string&, const std::string&)> answer) override {
    nextFrame([answer] {
      answer(Digest::Md5("push id" + Device::Id()), Digest::Md5("push token" + Device::Id()));
    });
  }

  // The enum's number is stored, Denied as 1 and Authorised as 2, so the order of its values must
  // stay.
  Permission state() override { return Permission(LocalStore::Int(permission)); }
  bool askedBefore() override { return state() != Permission::NotDetermined; }
  void ask(std::function<void(bool)> answer) override {
    // The question is put until it is decided once; later calls get the stored decision, and a
    // refusal stays a refusal.
    if (askedBefore())
      return nextFrame([=, allowed = state() == Permission::Authorised] { answer(allowed); });
    auto decide = [answer](Permission decided) {
      LocalStore::Set(permission, int(decided));
      answer(decided == Permission::Authorised);
    };
    Question::Ask(localized("Pellorin would like to send you notifications."),
                  {{"Allow", [=] { decide(Permission::Authorised); }},
                   {"Don't allow", [=] { decide(Permission::Denied); }}});
  }
  void consent(bool given) override { LocalStore::Set("push.consent", int(given)); }
  void logOff() override {}

 private:
  static constexpr const char* permission = "push.permission";
};

}  // namespace

std::shared_ptr<Push> Push::Local() { return std::make_shared<LocalPush>(); }
